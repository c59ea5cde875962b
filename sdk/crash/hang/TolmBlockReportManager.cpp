#include "sdk/crash/hang/TolmBlockReportManager.h"

#include "base/Clock.h"
#include "platform/foundation/files/Files.h"
#include "sdk/crash/TolmLog.h"
#include "sdk/crash/TolmModelBase.h"
#include "sdk/crash/TolmQueue.h"
#include "sdk/crash/capture/TolmCrashData.h"
#include "sdk/crash/hang/TolmBlockMonitorConfigManager.h"
#include "sdk/crash/upload/TolmNetRequestQueue.h"
#include "sdk/tagged/Packing.h"

namespace files = platform::files;

namespace {

constexpr qsizetype kMaxDumps = 10;

QString folder() {
  return QString::fromStdString(TolmModelBase::getDefualtAnaModel()->folder / "hangs");
}

tolm::ExceptionUpload captureHang(int64_t time) {
  TolmStackCollector stacks;
  TolmCapture capture{.time = time,
                      .type = "NotSmoothFrameException",
                      .error = "There are some notsmooth frames in the main thread",
                      .allThreadInfos = stacks.collectThreads()};
  capture.collectBinaryInfos(stacks.images());
  capture.writeCrashLog(stacks.images(), {});

  tolm::ExceptionUpload report = TolmModelBase::getDefualtAnaModel()->makeReport(time);
  report.crashType = tolm::kTypeHang;
  report.exceptionType = capture.type;
  report.causedBy = capture.error;
  report.appInfo = capture.process;
  report.attachmentList = {{tolm::Attachment::kText, "crash.log", capture.crashlog}};
  for (const TolmThreadInfo& thread : capture.allThreadInfos) {
    const std::string lines = thread.getCurrThreadStackLines();
    if (thread.threadIndex == 0) report.callStack = lines;
    report.allStacks[std::to_string(thread.threadIndex) + '|' + thread.threadName] = lines;
  }
  for (const TolmMachImageInfo& image : stacks.images().getAllBinarys()) {
    report.appInfoList.push_back(image.appInfo());
    report.appInfoList.back().values = {{"A39", tolm::hexAddress(image.base + image.size)},
                                        {"A40", image.name}};
  }
  return report;
}

}  // namespace

const std::shared_ptr<TolmBlockReportManager>& TolmBlockReportManager::sharedManager() {
  return base::shared<TolmBlockReportManager>();
}

void TolmBlockReportManager::dump() {
  const int64_t time = base::clock().wallMs();
  const std::string body = qelkel::pack(tolm::ExceptionUploadPackage{{captureHang(time)}});
  if (!files::replace(folder() + '/' + QString::number(time), QByteArray::fromStdString(body))) {
    return tolm::logError("BlockReporter: cannot store the report");
  }
  for (QStringList names = files::list(folder()); names.size() > kMaxDumps;) {
    files::remove(folder() + '/' + names.takeFirst());
  }
  upload();
}

void TolmBlockReportManager::upload() {
  const auto& config = TolmBlockMonitorConfigManager::sharedManager();
  const QStringList names = files::list(folder());
  if (isUploading_ || names.isEmpty() || !config->isReporterEnable()) return;
  const auto allowed = static_cast<size_t>(config->isLimitToReport());
  if (allowed == 0) return tolm::logWarning("BlockReporter: report traffic up to the limit");
  for (const QString& name : names) {
    const QString path = folder() + '/' + name;
    const auto body = files::read(path, allowed);
    if (!body) continue;
    if (!qelkel::unpack<tolm::ExceptionUploadPackage>(body->toStdString())) {
      files::remove(path);
      continue;
    }
    const auto finish = [path, size = body->size(),
                         network = config->currentNetwork()](bool arrived) {
      sharedManager()->isUploading_ = false;
      if (!arrived || !files::remove(path)) return;
      TolmBlockMonitorConfigManager::sharedManager()->updateTodayConfig(size, network);
      sharedManager()->upload();
    };
    isUploading_ = true;
    return TolmNetRequestQueue::defaultQueue()->addOneRequest(
        {TolmModelBase::getDefualtAnaModel()->makeRequest(tolm::kExceptions, body->toStdString()),
         [finish](const auto& response, const auto&) {
           tolm::queue().async([=] { finish(response && response->result == 0); });
         }});
  }
}
