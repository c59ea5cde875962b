#include "sdk/crash/TolmCrashHandler.h"

#include <QString>

#include "base/Digest.h"
#include "base/Format.h"
#include "base/Simulation.h"
#include "base/Text.h"
#include "platform/net/NetworkFacts.h"
#include "sdk/crash/TolmLog.h"
#include "sdk/crash/TolmModelBase.h"
#include "sdk/crash/capture/TolmNSExpHandler.h"
#include "sdk/crash/capture/TolmSigHandler.h"
#include "sdk/crash/store/TolmFilePersistHandler.h"
#include "sdk/crash/upload/TolmCrashUploadHandler.h"

namespace {

constexpr qsizetype kAttachLengthOnWifi = 204'800;
constexpr qsizetype kAttachLength = 10'240;
const std::string kTimesFile = "crash_times.log";

void collectCrashInfos(const TolmSigHandler::Fault& fault) {
  const siginfo_t& info = fault.info;
  const auto& record = TolmCrashData::expData();
  record->appendSessionEvent(base::format("sdk handle signal: %d info(%d, %d, %d)", info.si_signo,
                                          info.si_signo, info.si_errno, info.si_code));
  const auto [signal, code] = TolmSigHandler::namesOf(info);
  TolmCapture capture = record->takePendingException();
  if (!capture.isUnityException) {
    capture.type = capture.type.empty() ? signal : capture.type + '(' + signal + ')';
  }
  if (capture.error.empty()) capture.error = code;
  capture.time = base::clock().wallMs();
  capture.endsProcess = fault.endsProcess;
  // In a signal that was sent, the same bytes hold the sender.
  capture.address =
      tolm::hexAddress(info.si_code > 0 ? reinterpret_cast<uintptr_t>(info.si_addr) : 0);

  TolmStackCollector stacks;
  capture.allThreadInfos = stacks.collectThreads(fault.thread, fault.trace);
  capture.collectBinaryInfos(stacks.images());
  capture.writeCrashLog(stacks.images(), tolm::describeRegisters(fault.registers));
  TolmCrashHandler::sharedInstance()->crashHapped(std::move(capture));
}

std::string hashOf(const TolmCapture& capture) {
  const auto& model = TolmModelBase::getDefualtAnaModel();
  // Errors that come with a stack as text differ by that text; else each would replace the last.
  const std::string place = capture.givenStack  ? *capture.givenStack
                            : capture.culprit() ? capture.culprit()->getCurrThreadUUID()
                                                : "err";
  const std::string digest =
      base::md5(model->identity().appId + model->appVersion + capture.type + place);
  return QByteArray::fromStdString(digest).toHex().toUpper().toStdString();
}

TolmExpObj generateExpUploadObj(const TolmCapture& capture) {
  tolm::ExceptionUpload report = TolmModelBase::getDefualtAnaModel()->makeReport(capture.time);
  report.crashType = capture.isUnityException ? tolm::kTypeEngineCrash : tolm::kTypeCrash;
  report.exceptionType = capture.type;
  report.causedBy = capture.error.empty() ? "nil" : capture.error;
  report.excepitonAddress = capture.address;
  if (const auto* thread = capture.crashThreadInfo())
    report.threadName = std::to_string(thread->threadIndex);
  report.callStack = capture.crashStack();
  report.appInfo = capture.process;
  report.appInfoList = capture.crashBinInfos;
  if (!capture.crashlog.empty()) {
    report.attachmentList.push_back({tolm::Attachment::kText, "crash.log", capture.crashlog});
  }
  return {std::move(report), hashOf(capture), capture.time};
}

void merge(TolmExpObj& stored, const TolmExpObj& repeat) {
  tolm::ExceptionUpload& report = stored.report;
  const bool isEngine = repeat.report.crashType == tolm::kTypeEngineCrash;
  report.crashType = isEngine ? tolm::kTypeMergedEngineCrash : tolm::kTypeMergedCrash;
  report.expUid = repeat.report.expUid;
  ++report.dcount;
  auto& files = report.attachmentList;
  if (files.empty() || files.back().fileName != kTimesFile) {
    files.push_back({tolm::Attachment::kText, kTimesFile, std::to_string(report.cashTime)});
  }
  files.back().data += ';' + std::to_string(repeat.report.cashTime);
}

void addContext(tolm::ExceptionUpload& report) {
  const TolmCrashData::Context context = TolmCrashData::expData()->context();
  report.sessionInfo.events.assign(context.sessionEvents.begin(), context.sessionEvents.end());
  report.userMap = context.userMaps;
  for (const auto& [key, value] : context.sceneData) report.valueMap[key] = value;
  if (context.attachLog.empty()) return;
  const bool isOnWifi = platform::NetworkFacts::current().status == platform::NetworkFacts::wifi;
  report.valueMap["attachDatas"] = QString::fromStdString(context.attachLog)
                                       .left(isOnWifi ? kAttachLengthOnWifi : kAttachLength)
                                       .toStdString();
}

}  // namespace

const std::shared_ptr<TolmCrashHandler>& TolmCrashHandler::sharedInstance() {
  return base::shared<TolmCrashHandler>();
}

bool TolmCrashHandler::canCapture() {
  return !dynamic_cast<base::Simulation*>(&base::Process::current().world());
}

void TolmCrashHandler::installHandler() {
  if (!canCapture()) return;
  tolm::prepareBacktraces();
  TolmSigHandler::install(collectCrashInfos);
  TolmNSExpHandler::install();
  const auto outcome = [](bool isInstalled) { return isInstalled ? "success" : "failed"; };
  tolm::logWorking(base::format("sdk install signal handler %s, exception handler %s",
                                outcome(TolmSigHandler::checkHandler()),
                                outcome(TolmNSExpHandler::checkHandler())));
}

void TolmCrashHandler::uninstallHandler() {
  if (!canCapture()) return;
  TolmNSExpHandler::uninstall();
  TolmSigHandler::uninstall();
}

bool TolmCrashHandler::isExpMergeUpload() const {
  return appMerges_.load().value_or(serverMerges_);
}

void TolmCrashHandler::setImageFilter(const QStringList& included, const QStringList& excluded) {
  std::lock_guard lock(mutex_);
  includedImages_ = included;
  excludedImages_ = excluded;
}

bool TolmCrashHandler::passesImageFilter(const TolmCapture& capture) const {
  const TolmThreadInfo* const culprit = capture.culprit();
  if (!culprit) return true;
  std::lock_guard lock(mutex_);
  return (includedImages_.isEmpty() || culprit->runsThrough(includedImages_)) &&
         !culprit->runsThrough(excludedImages_);
}

bool TolmCrashHandler::crashHapped(TolmCapture capture) {
  if (capture.type.empty()) return false;
  if (capture.time == 0) capture.time = base::clock().wallMs();
  if (capture.endsProcess) TolmModelBase::getDefualtAnaModel()->noteCrash(capture.time);
  if (!passesImageFilter(capture)) return false;
  // Stored before anything that could hang or crash again.
  const TolmExpObj fresh = generateExpUploadObj(capture);
  const std::optional<TolmExpObj> stored = persistCrashToFile(fresh);
  const bool endsProcess = capture.endsProcess;
  TolmCrashData::expData()->setLastCapture(std::move(capture));

  // A full disk may be the very cause, so a report that could not be stored is still sent.
  TolmExpObj crash = stored.value_or(fresh);
  if (const auto callback = exp_call_back_func.load()) callback();
  addContext(crash.report);
  const auto& store = TolmFilePersistHandler::sharedInstance();
  if (stored) store->updateOneCrash(crash);
  store->persistAllUserInfoDatas();
  TolmCrashUploadHandler::sharedInstance()->onCrashHappened(crash, endsProcess);
  return stored.has_value();
}

std::optional<TolmExpObj> TolmCrashHandler::persistCrashToFile(TolmExpObj crash) const {
  const auto& store = TolmFilePersistHandler::sharedInstance();
  if (auto stored = isExpMergeUpload() ? store->getCrashWithMd5(crash.hash) : std::nullopt) {
    merge(*stored, crash);
    return store->updateOneCrash(*stored) ? stored : std::nullopt;
  }
  return store->saveOneCrash(crash) ? std::optional(std::move(crash)) : std::nullopt;
}
