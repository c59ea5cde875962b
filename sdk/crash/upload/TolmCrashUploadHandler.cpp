#include "sdk/crash/upload/TolmCrashUploadHandler.h"

#include "base/Format.h"
#include "base/Log.h"
#include "base/Wait.h"
#include "platform/net/NetworkFacts.h"
#include "sdk/crash/TolmCrashHandler.h"
#include "sdk/crash/TolmCrashModule.h"
#include "sdk/crash/TolmDeviceUtil.h"
#include "sdk/crash/TolmLog.h"
#include "sdk/crash/TolmModelBase.h"
#include "sdk/crash/TolmQueue.h"
#include "sdk/crash/store/TolmFilePersistHandler.h"
#include "sdk/crash/upload/TolmNetRequestQueue.h"
#include "sdk/tagged/Packing.h"

namespace {

constexpr size_t kBatchBytes = 30'719;
constexpr double kRestDelaySeconds = 120;
constexpr base::Millis kCrashTimeWait{5000};

bool isMerging() {
  return TolmCrashHandler::sharedInstance()->isExpMergeUpload();
}

/// How many from the front travel together. The first always does.
size_t batchSize(const std::vector<TolmExpObj>& crashes, size_t limit) {
  size_t bytes = crashes.front().encLen;
  size_t count = 1;
  while (count < std::min(limit, crashes.size()) &&
         (bytes += crashes[count].encLen) <= kBatchBytes) {
    ++count;
  }
  return count;
}

}  // namespace

const std::shared_ptr<TolmCrashUploadHandler>& TolmCrashUploadHandler::sharedInstance() {
  return base::shared<TolmCrashUploadHandler>();
}

bool TolmCrashUploadHandler::expExist() {
  const auto& stored = TolmFilePersistHandler::sharedInstance();
  if (isMerging()) stored->deleteCrashes(stored->getCrashesNeedDel());
  return stored->hasCrash();
}

void TolmCrashUploadHandler::uploadCrashes() {
  tolm::queue().async([] { sharedInstance()->doUpload(); });
}

bool TolmCrashUploadHandler::isUploadAllowed(std::function<void()> tryAgain) {
  // First, or the upload could end unheard between the two.
  waiting_.set(std::move(tryAgain));
  if (isUploading_) return false;
  waiting_.set({});
  return true;
}

void TolmCrashUploadHandler::doUpload() {
  if (isUploading_) return tolm::logWarning("crash is uploading, will not doUpload");
  const size_t limit =
      platform::NetworkFacts::current().status == platform::NetworkFacts::wifi ? 3 : 1;
  std::vector<TolmExpObj> crashes = getCrashToUpload(limit + 1);
  if (crashes.empty()) return;
  const size_t count = batchSize(crashes, limit);
  if (count < crashes.size()) {
    tolm::queue().after(kRestDelaySeconds, [] {
      tolm::logInfo("uplaod left crashes");
      sharedInstance()->doUpload();
    });
  }
  crashes.resize(count);
  doUploadExps(std::move(crashes));
}

std::vector<TolmExpObj> TolmCrashUploadHandler::getCrashToUpload(size_t most) {
  if (!expExist()) return {};
  auto crashes = isMerging() ? TolmFilePersistHandler::sharedInstance()->getCrashesNeedUpload(most)
                             : TolmFilePersistHandler::sharedInstance()->getAllCrashed(most);
  std::erase_if(crashes, [](const TolmExpObj& crash) {
    const std::string version = tolm::valueOf(crash.report.valueMap, "A23");
    if (version.empty() || version == TolmModelBase::getDefualtAnaModel()->appVersion) return false;
    tolm::logWarning("got hsitory crash, will not upload");
    TolmFilePersistHandler::sharedInstance()->deleteCrashes({crash});
    return true;
  });
  return crashes;
}

void TolmCrashUploadHandler::onCrashHappened(const TolmExpObj& crash, bool endsProcess) {
  if (crash.report.dcount != 0) {
    return tolm::logInfo("Crash merge upload trigger is on, it will be uploaded tomorrow!");
  }
  tolm::logInfo("start upload crash and wait for 5s");
  doUploadExps({crash});
  // A caught error must not freeze its screen.
  if (endsProcess) base::wait([this] { return !isUploading_; }, kCrashTimeWait);
}

bool TolmCrashUploadHandler::doUploadExps(std::vector<TolmExpObj> crashes, Manual manual) {
  if (crashes.empty()) return false;
  if (isUploading_.exchange(true)) {
    tolm::logWarning("crash is uploading, wait");
    return false;
  }
  tolm::logInfo("start crash data upload thread");
  tolm::ExceptionUploadPackage body;
  for (const TolmExpObj& crash : crashes) body.list.push_back(crash.report);
  auto package =
      TolmModelBase::getDefualtAnaModel()->makeRequest(tolm::kExceptions, qelkel::pack(body));
  if (!manual.bundleId.empty()) package.bundleId = manual.bundleId;
  if (!manual.bundleVer.empty()) package.productVersion = manual.bundleVer;
  TolmNetRequestQueue::defaultQueue()->addOneRequest(
      {.package = std::move(package),
       .completion =
           [crashes = std::move(crashes), done = manual.done](const auto& response,
                                                              const auto& error) {
             sharedInstance()->finish(crashes, response, error);
             if (done) done(response && response->result == 0);
           },
       .priority = TolmNetRequest::Priority::urgent,
       .checkNetStatus = false});
  return true;
}

void TolmCrashUploadHandler::finish(const std::vector<TolmExpObj>& crashes,
                                    const std::optional<tolm::ResponsePkg>& response,
                                    const platform::Error& error) {
  if (!response) {
    tolm::logError("CrashUploadHandler failed with eror " + error.text.toStdString());
  } else if (response->result != 0) {
    tolm::logError(" CrashUploadHandler failed with error code");
  } else {
    doUploadPostProcess(crashes);
  }
  if (response) {
    tolm::queue().async(
        [response] { TolmCrashModule::sharedInstance()->processStrategy(*response); });
  }
  isUploading_ = false;
  base::wakeWaiters();
  if (const auto waiting = waiting_.set({})) platform::Queue::global().async(waiting);
}

void TolmCrashUploadHandler::doUploadPostProcess(const std::vector<TolmExpObj>& crashes) {
  const int64_t today = TolmDeviceUtil::getTimeOfTodayStart();
  int occurrences = 0;
  for (const TolmExpObj& crash : crashes) {
    occurrences += std::max(crash.report.dcount, 1);
    TolmFilePersistHandler::sharedInstance()->crashArrived(crash,
                                                           isMerging() && crash.time >= today);
  }
  tolm::logInfo(base::format(
      " CrashUploadHandler SUCC finish crash uploading. with %zu records and %d crashes",
      crashes.size(), occurrences));
}
