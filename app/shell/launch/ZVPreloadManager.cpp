#include "app/shell/launch/ZVPreloadManager.h"

#include "app/common/LogModules.h"
#include "app/common/NotificationNames.h"
#include "app/common/ZVNotification.h"
#include "app/services/account/ZVUserManager.h"
#include "app/services/local/ZVAlbumsManager.h"
#include "app/shell/ZVLaunchingManager.h"
#include "app/shell/overlay/ZVOverlayManager.h"
#include "base/Process.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/queues/Queue.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarUser.h"

using platform::Error;

namespace {

ZelvarSDK& cloudSdk() {
  return *base::shared<ZelvarSDK>();
}

/// An empty response from memory says nothing yet.
bool counts(qsizetype items, bool finished, ZelvarDataFrom source, const Error& error) {
  return error || finished || source != ZelvarDataFrom::memory || items > 0;
}

}  // namespace

const std::shared_ptr<ZVPreloadManager>& ZVPreloadManager::sharedInstance() {
  return base::shared<ZVPreloadManager>();
}

template <class Handler>
auto ZVPreloadManager::ofThisLogin(Handler handler) {
  return platform::answerOn(
      platform::Queue::main(), weak_from_this(), [this, login = login_] { return login == login_; },
      handler);
}

void ZVPreloadManager::willLogin() {
  ++login_;
  finishFlag_ = 0;
  const ZelvarUserPtr user = ZVUserManager::sharedInstance()->user();
  const QByteArray root = user ? user->mainkey() : QByteArray();
  fetchFeed();
  fetchRoot(root);
  fetchPhotos(root);
  ZVAlbumsManager::sharedInstance();
  cloudSdk().fetchNoteList({});
}

void ZVPreloadManager::willLogout() {
  ++login_;
  feedPreloadDatas_.clear();
  cloudSdk().reset();
}

void ZVPreloadManager::fetchFeed() {
  const auto answered = [this](const ZelvarFeedList& feed, bool, bool finished,
                               ZelvarDataFrom source, const Error& error) {
    if (!counts(feed.size(), finished, source, error)) return;
    if (!ZVLaunchingManager::sharedInstance()->mainVcDidshow()) feedPreloadDatas_ = feed;
    markDone(kFeed);
  };
  cloudSdk().fetchFeedList(true, ofThisLogin(answered));
}

void ZVPreloadManager::fetchRoot(const QByteArray& root) {
  const auto answered = [this](const ZelvarDirList& dirs, const ZelvarFileList& files,
                               bool finished, ZelvarDataFrom source, const Error& error) {
    if (counts(dirs.size() + files.size(), finished, source, error)) markDone(kRoot);
  };
  cloudSdk().fetchDirFileList(root, ofThisLogin(answered));
}

void ZVPreloadManager::fetchPhotos(const QByteArray& root) {
  const auto answered = [this, root](const ZelvarFileList& files, bool, bool finished,
                                     ZelvarDataFrom source, const Error& error) {
    if (counts(files.size(), finished, source, error)) markDone(kPhotos);
    if (!finished) return;
    platform::logInfo(kModuleCloudAlbum, QString("26113拉取完成 count:%1, from:%2, error:%3")
                                             .arg(files.size())
                                             .arg(static_cast<int>(source))
                                             .arg(platform::describe(error)));
    if (!error) {
      ZVNotification::postNotificationName(
          kCloudAlbumFetchFinishedNotification, this,
          QVariantMap{{kCloudAlbumFileListKey, QVariant::fromValue(files)}});
    }
    cloudSdk().fetchDirFileListRecursively(root, {});
  };
  platform::logInfo(kModuleCloudAlbum, "26113拉取开始");
  cloudSdk().fetchFileListRecursively(kPicturesAndVideos, ofThisLogin(answered));
}

void ZVPreloadManager::markDone(Fetch fetch) {
  if (finishFlag_ & fetch) return;
  finishFlag_ |= fetch;
  if (finishFlag_ == kAll) ZVOverlayManager::sharedInstance()->preloadFinished(ZVPreloadJob::cloud);
}
