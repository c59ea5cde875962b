#include "app/shared/share/ZVShareDocGroupsManager.h"

#include <algorithm>
#include <cmath>

#include "app/common/NotificationNames.h"
#include "app/common/ZVNotification.h"
#include "app/common/files/ZVFileManager.h"
#include "app/common/settings/CloudUserDefaultsUtils.h"
#include "app/services/account/CloudSettingManager.h"
#include "base/Process.h"
#include "platform/foundation/queues/Queue.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarDir.h"

namespace {

using DirValue = platform::FieldValue<ZelvarDirPtr>;

uint64_t lastOperationMs(const ZelvarDirPtr& dir) {
  const ShareAlbumRecentOpPtr operation = dir->recentOp();
  return operation ? operation->time() : 0;
}

void postRefresh(const platform::Subject& object = {}) {
  ZVNotification::postNotificationName(kZVShareDocGroupsRefreshNotification, object);
}

}  // namespace

const std::shared_ptr<ZVShareDocGroupsManager>& ZVShareDocGroupsManager::sharedInstance() {
  return base::shared<ZVShareDocGroupsManager>();
}

ZVShareDocGroupsManager::ZVShareDocGroupsManager() {
  loadUnread();
}

void ZVShareDocGroupsManager::willLogin() {
  loadUnread();
  notFirstFetchShareList_ = CloudSettingManager::sharedManager()->notFirstFetchShareList();
  if (!notFirstFetchShareList_) hasReadTopThumb();
}

void ZVShareDocGroupsManager::willLogout() {
  ++session_;
  requesting_ = false;
  dirList_.clear();
  unreadRedGroupDict_.clear();
  completeBlockArray_.clear();
}

template <class Call>
auto ZVShareDocGroupsManager::inThisSession(Call call) {
  return platform::answerOn(
      platform::Queue::main(), weak_from_this(),
      [this, session = session_] { return session == session_; }, call);
}

void ZVShareDocGroupsManager::fetchShareAlbumList(ListCompletion completion) {
  if (completion) completeBlockArray_.push_back(std::move(completion));
  if (std::exchange(requesting_, true)) return;
  base::shared<ZelvarSDK>()->fetchShareAlbumList(
      inThisSession([this](const ZelvarDirList& dirs, bool final, const platform::Error& error) {
        deliverList(dirs, final, error);
      }));
}

void ZVShareDocGroupsManager::deliverList(const ZelvarDirList& dirs, bool final,
                                          const platform::Error& error) {
  if (!error) {
    dirList_ = dirs;
    std::ranges::stable_sort(dirList_, std::greater(), lastOperationMs);
  }
  if (!error && final) {
    if (notFirstFetchShareList_) {
      markUnread(dirs);
    } else {
      // What happened before the user's first list is no news.
      unreadRedGroupDict_.clear();
      notFirstFetchShareList_ = true;
      CloudSettingManager::sharedManager()->setNotFirstFetchShareList(true);
      hasReadTopThumb();
    }
  }
  // Settled before anybody is called, so that a caller may ask again from its callback.
  requesting_ = false;
  const auto completions = final ? std::exchange(completeBlockArray_, {}) : completeBlockArray_;
  const ZelvarDirList delivered = error ? ZelvarDirList() : dirList_;
  if (!error && final && !unreadRedGroupDict_.isEmpty()) {
    storeUnread();
    postRefresh();
  }
  for (const ListCompletion& completion : completions) completion(delivered, final, error);
}

void ZVShareDocGroupsManager::refreshShareAlbumRedhot(RedDotCompletion completion) {
  base::shared<ZelvarSDK>()->fetchShareAlbumRedDot(
      inThisSession([this, completion](const ZelvarDirList& dirs, const platform::Error& error) {
        if (!error && notFirstFetchShareList_) markUnread(dirs);
        if (!error && !unreadRedGroupDict_.isEmpty()) {
          storeUnread();
          postRefresh(std::make_shared<ZelvarDirList>(dirs));
        }
        if (completion) completion(dirs, error);
      }));
}

bool ZVShareDocGroupsManager::needShowRedPoint(const ZelvarDir& dir) const {
  return unreadRedGroupDict_.contains(dir.dirkey());
}

void ZVShareDocGroupsManager::hasReadShareDocDir(const ZelvarDirPtr& dir) {
  inThisSession([this, dir] {
    if (dir) unreadRedGroupDict_.remove(dir->dirkey());
    storeUnread();
    if (unreadRedGroupDict_.isEmpty()) postRefresh();
  })();
}

bool ZVShareDocGroupsManager::showAtTopThumb() const {
  const double seconds =
      CloudUserDefaultsUtils::objectForUserKey(kShareDirTopThumbReadDate).toDouble();
  const auto readMs = static_cast<uint64_t>(std::llround(seconds * 1000));
  return std::ranges::any_of(unreadRedGroupDict_, [readMs](const ZelvarDirPtr& dir) {
    return lastOperationMs(dir) > readMs;
  });
}

/// Up to the latest news that is known. The phone's clock may be wrong, and the news have the
/// service's times: the dot would stay lit, or dark for a year.
void ZVShareDocGroupsManager::hasReadTopThumb() {
  uint64_t readMs = 0;
  for (const ZelvarDirPtr& dir : unreadRedGroupDict_) {
    readMs = std::max(readMs, lastOperationMs(dir));
  }
  for (const ZelvarDirPtr& dir : dirList_) readMs = std::max(readMs, lastOperationMs(dir));
  CloudUserDefaultsUtils::setUserObject(static_cast<double>(readMs) / 1000.0,
                                        kShareDirTopThumbReadDate);
  postRefresh();
}

void ZVShareDocGroupsManager::markUnread(const ZelvarDirList& dirs) {
  for (const ZelvarDirPtr& dir : dirs) {
    if (dir->hasRedDot() && !dir->dirkey().isEmpty()) unreadRedGroupDict_[dir->dirkey()] = dir;
  }
}

void ZVShareDocGroupsManager::loadUnread() {
  unreadRedGroupDict_.clear();
  for (const QVariant& stored : ZVFileManager::shareDocReadGroupsDict<ZelvarDir>()) {
    if (const auto dir = DirValue::fromVariant(stored)) unreadRedGroupDict_[dir->dirkey()] = dir;
  }
}

void ZVShareDocGroupsManager::storeUnread() const {
  QVariantMap stored;
  for (const ZelvarDirPtr& dir : unreadRedGroupDict_) {
    stored.insert(dir->dirkey().toHex(), DirValue::toVariant(dir));
  }
  ZVFileManager::storageShareDocReaderGroupsDict(stored);
}
