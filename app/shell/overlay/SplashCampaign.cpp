#include "app/shell/overlay/SplashCampaign.h"

#include "app/common/files/ZVFileManager.h"
#include "app/services/account/ZVUserManager.h"
#include "app/services/notices/PictureFile.h"
#include "app/services/notices/ZVAdvenoEngine.h"
#include "app/services/notices/ZVSplashPolicy.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/queues/Queue.h"
#include "sdk/transfer/download/DownloadSDK.h"

namespace shell {
namespace {

const QString kLogModule = "SplashScreenImage";
const QString kDownloadKey = "com.zelvar.splashPolicy";

/// The login page of a public network answers for any address.
void storePicture(const QString& file, const QString& path) {
  if (!notices::pictureAt(file)) {
    platform::files::remove(file);
    return platform::logError(kLogModule, "Splash Screen Image is no picture");
  }
  platform::logInfo(kLogModule, "Splash Screen Image Download Success");
  if (!platform::files::move(file, path)) platform::logError(kLogModule, "cannot store " + path);
}

}  // namespace

const std::shared_ptr<ZVSplashPolicy>& SplashCampaign::currentSplashPolicy() {
  if (!splashPolicy_)
    splashPolicy_ = ZVFileManager::splashPolicyObjectLocalStorage<ZVSplashPolicy>();
  return splashPolicy_;
}

std::shared_ptr<ZVSplashPolicy> SplashCampaign::availableSplashScreenInfo() {
  if (!currentSplashPolicy()) return nullptr;
  const ZVSplashScreenInfo& item = splashPolicy_->policyItem();
  const int64_t now = ZVUserManager::sharedInstance()->serverTime() / 1000;
  const bool isRunning = item.startTime <= now && now <= item.endTime;
  return isRunning && platform::files::isFile(item.localPath()) ? splashPolicy_ : nullptr;
}

void SplashCampaign::refreshOnce() {
  if (!isLoaded_) request(nullptr);
}

void SplashCampaign::didShow(const std::shared_ptr<ZVSplashPolicy>& policy) {
  updateSplashPolicy(policy);
  request(&policy->splashPolicyStat());
}

void SplashCampaign::request(const ZVSplashPolicyStat* report) {
  ZVAdvenoEngine::getSplashPolicyWithReportData(
      report, [this](const platform::Error& error, const ZVAdvenoEngine::SplashModels& items) {
        if (error) return;
        isLoaded_ = true;
        updateSplashWithAdvenoStrategy(items.value(0));
      });
}

void SplashCampaign::updateSplashWithAdvenoStrategy(
    const std::shared_ptr<ZVSplashPolicyModel>& item) {
  if (!item || item->serverUrl.isEmpty()) return;
  const auto policy = std::make_shared<ZVSplashPolicy>(item);
  const bool isKnown = currentSplashPolicy() && splashPolicy_->sameWithSplashPolicy(*policy);
  // The last download of a known campaign may have failed.
  if (isKnown) return downloadSplashImageFileIfNeeded();
  ZVFileManager::removeSplashPolicyCache();  // with the last campaign's picture
  updateSplashPolicy(policy);
}

void SplashCampaign::updateSplashPolicy(const std::shared_ptr<ZVSplashPolicy>& policy) {
  splashPolicy_ = policy;
  ZVFileManager::storageSplashPolicyObject(policy);
  downloadSplashImageFileIfNeeded();
}

void SplashCampaign::downloadSplashImageFileIfNeeded() {
  const QString path = splashPolicy_->policyItem().localPath();
  if (path.isEmpty() || platform::files::exists(path)) return;
  const auto downloaded = [path](const QVariant& file, const QString&, const platform::Error& error,
                                 const QString&) {
    if (error)
      return platform::logInfo(kLogModule, "Splash Screen Image Download failed:" + error.text);
    platform::Queue::global().async([path, file = file.toString()] { storePicture(file, path); });
  };
  // One key for all pictures would resume a new campaign's download on the last one's bytes.
  DownloadSDK::sharedInstance()->requestWithURL(splashPolicy_->policyItem().serverUrl,
                                                kDownloadKey + '.' + path.section('/', -1), {}, {},
                                                downloaded);
}

}  // namespace shell
