#include "app/services/notices/ZVActivityManager.h"

#include "app/common/LogModules.h"
#include "app/common/files/Coding.h"
#include "app/common/settings/CloudUserDefaultsUtils.h"
#include "app/services/notices/PictureFile.h"
#include "base/Process.h"
#include "platform/events/Application.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/foundation/records/Archive.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarActivity.h"
#include "sdk/transfer/download/DownloadCache.h"
#include "sdk/transfer/download/DownloadSDK.h"

namespace {

constexpr char kTopActivityKey[] = "_TopActivity_";
constexpr char kYellowBarActivityKey[] = "_YellowBarActivity_";

/// What cannot be read is removed.
template <class Activity>
std::shared_ptr<Activity> load(const char* key) {
  const QVariant stored = CloudUserDefaultsUtils::objectForUserKey(key);
  if (!stored.isValid()) return nullptr;
  auto activity = platform::Archive::readRecord<Activity>(stored.toByteArray());
  if (!activity) CloudUserDefaultsUtils::removeObjectForUserKey(key);
  return activity;
}

void store(const ZelvarActivity& activity, const char* key) {
  CloudUserDefaultsUtils::setUserObject(platform::Archive::write(activity), key);
}

void markIfNew(ZelvarActivity& fetched, const ZelvarActivity* known) {
  if (fetched.actId() != (known ? known->actId() : 0)) fetched.setIsNew(true);
}

QString fileOf(const QString& imageUrl) {
  return DownloadKeyCache::sharedInstance().fileForURL(md5Hash(imageUrl));
}

void postLater(const QString& name) {
  platform::NotificationCenter::shared()->postLater(name);
}

}  // namespace

const std::shared_ptr<ZVActivityManager>& ZVActivityManager::sharedManager() {
  return base::shared<ZVActivityManager>();
}

ZVActivityManager::ZVActivityManager() {
  observer_.observe(platform::kApplicationWillEnterForeground,
                    [this](const auto&) { refreshActivitys(); });
}

template <class Step>
auto ZVActivityManager::ofThisSession(Step step) {
  return platform::answerOn(
      platform::Queue::main(), weak_from_this(),
      [this, session = session_] { return session == session_; }, step);
}

void ZVActivityManager::willLogin() {
  ++session_;
  isSignedIn_ = true;
  topActivity_ = load<ZelvarActivity>(kTopActivityKey);
  yellowBarActivity_ = load<ZelvarYellowBarActivity>(kYellowBarActivityKey);
  isYellowBarAnnounced_ = false;
  if (yellowBarActivity_ && yellowBarActivity_->isNew()) announceYellowBarActivity();
  loadActRedDot();
  refreshActivitys();
}

void ZVActivityManager::willLogout() {
  ++session_;
  isSignedIn_ = false;
  retry_.end();
  topActivity_ = nullptr;
  yellowBarActivity_ = nullptr;
  yellowBarPicture_ = {};
}

void ZVActivityManager::refreshActivitys() {
  if (!isSignedIn_) return;
  base::shared<ZelvarSDK>()->fetchActivity(
      ofThisSession([this](const auto& top, const auto& bar, const platform::Error& error) {
        activitiesFetched(top, bar);
        if (!error) return;
        retry_.later([this] {
          loadActRedDot();  // asked for at the same time
          refreshActivitys();
        });
      }));
}

void ZVActivityManager::activitiesFetched(const ZelvarActivityPtr& top,
                                          const ZelvarYellowBarActivityPtr& bar) {
  if (top) {
    markIfNew(*top, topActivity_.get());
    topActivity_ = top;
    saveTopActivity();
  }
  platform::logInfo(kModuleNone, QStringLiteral("yellowBarId=%1, title=%2")
                                     .arg(bar ? bar->actId() : 0)
                                     .arg(bar ? bar->barTitle() : QString()));
  if (bar) {
    markIfNew(*bar, yellowBarActivity_.get());
    if (bar->storedIsNew()) {
      isYellowBarAnnounced_ = false;
    } else if (!isYellowBarAnnounced_ && yellowBarActivity_) {
      bar->setIsNew(yellowBarActivity_->storedIsNew());  // its picture has yet to come
    }
    yellowBarActivity_ = bar;
    saveYellowBarActivity();
    announceYellowBarActivity();
  }
}

void ZVActivityManager::saveTopActivity() {
  store(*topActivity_, kTopActivityKey);
  postLater(kTopActivityDidRefreshNotification);
}

void ZVActivityManager::saveYellowBarActivity() {
  store(*yellowBarActivity_, kYellowBarActivityKey);
}

void ZVActivityManager::viewedTopActivity() {
  if (!topActivity_ || !topActivity_->isNew()) return;
  topActivity_->setIsNew(false);
  saveTopActivity();
}

void ZVActivityManager::viewedYellowBarActivity() {
  if (!yellowBarActivity_) return;
  yellowBarActivity_->setIsNew(false);
  saveYellowBarActivity();
}

void ZVActivityManager::announceYellowBarActivity() {
  if (yellowBarActivity_->imageUrl().isEmpty()) return yellowBarIsReady({});
  fileOf(yellowBarActivity_->imageUrl()).isNull() ? downloadYellowImage() : decodeYellowImage();
}

/// Once for all screens: it is as large as a screen.
void ZVActivityManager::decodeYellowImage() {
  const QString imageUrl = yellowBarActivity_->imageUrl();
  const auto decoded = ofThisSession([this, imageUrl](const ui::Image& picture) {
    if (yellowBarActivity_->imageUrl() == imageUrl) yellowBarIsReady(picture);
  });
  platform::Queue::global().async(
      [path = fileOf(imageUrl), decoded] { decoded(notices::pictureAt(path)); });
}

void ZVActivityManager::downloadYellowImage() {
  const QString imageUrl = yellowBarActivity_->imageUrl();
  DownloadSDK::sharedInstance()->requestWithURL(
      imageUrl, md5Hash(imageUrl), {}, {},
      ofThisSession(
          [this](const auto&, const QString& url, const platform::Error& error, const auto&) {
            if (!error) return decodeYellowImage();
            platform::logError(kModuleNone, QStringLiteral("下载YellowImage出错，error:%1 url:%2")
                                                .arg(platform::describe(error), url));
          }));
}

void ZVActivityManager::yellowBarIsReady(const ui::Image& picture) {
  yellowBarPicture_ = picture;
  isYellowBarAnnounced_ = true;
  postLater(kYellowBarActivityDidRefreshNotification);
}

void ZVActivityManager::loadActRedDot() {
  base::shared<ZelvarSDK>()->fetchActivityRedDot(
      ofThisSession([](bool isOn, const platform::Error& error) {
        CloudUserDefaultsUtils::setUserBool(isOn && !error, kUserDefaultsActivityRedDotKey);
        platform::NotificationCenter::shared()->post(kUserDefaultsActivityRedDotKey);
      }));
}

void ZVActivityManager::actRedDothadRead() {
  base::shared<ZelvarSDK>()->setActivityRedDot([](const platform::Error&) {});
}
