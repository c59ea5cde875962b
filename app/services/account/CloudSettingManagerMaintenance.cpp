// The file cache, the reset and the log upload.

#include <QDirIterator>
#include <QFileInfo>

#include "app/common/LogModules.h"
#include "app/common/NotificationNames.h"
#include "app/common/files/ZVFileManager.h"
#include "app/common/files/ZVFileUtils.h"
#include "app/common/text/CloudStorageNum.h"
#include "app/services/account/CloudSettingManager.h"
#include "app/services/account/ZVLoginManager.h"
#include "app/services/account/ZVUserManager.h"
#include "app/services/local/ZVLocalFileManager.h"
#include "base/Clock.h"
#include "base/Process.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/UserDefaults.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/files/KeyValueStore.h"
#include "platform/keys/Keychain.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/link/facade/NewQelSdkHelper.h"
#include "sdk/login/store/device/AuthexPlatformInfo.h"

using platform::NotificationCenter;
using platform::Queue;

namespace {

constexpr int64_t kRecountSeconds = 10;
/// Of the link: the first try to tell the cloud of a sign-out is over.
const QString kLinkLogoutEnded = QStringLiteral("QelLogoutEnded");
/// A cloud that is slower hears of it later.
constexpr double kLongestGoodbye = 3;  // s

/// Notes that the cloud does not have yet are nowhere else. Their user's next login sends them.
QStringList unsentNotes() {
  QStringList paths;
  for (const QString& name : ZVFileManager::noteTaskDBNamesOfAllUsers()) {
    bool isEmpty = false;
    if (const auto saves = platform::KeyValueStore::open(name)) {
      isEmpty = true;
      saves->walk([&](const QByteArray&, const QByteArray&) { return isEmpty = false; });
    }
    if (!isEmpty) paths << platform::libraryFolder() + '/' + name;
  }
  if (!paths.isEmpty()) {
    paths << QFileInfo(ZVFileUtils::noteImageCachePathWithName("any")).path();
  }
  return paths;
}

/// Nor may the files be anywhere else that other apps have handed over and that wait for their
/// upload. The next start removes those that no upload needs.
QStringList filesOfOtherApps() {
  QStringList paths{ZVFileManager::openInCacheDir(), platform::documentsFolder() + "/Inbox"};
  const auto hasFiles = [](const QString& folder) {  // a reset leaves the folders
    return QDirIterator(folder, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories).hasNext();
  };
  if (std::ranges::none_of(paths, hasFiles)) return {};
  for (const QString& name : ZVFileManager::uploadTaskDBNamesOfAllUsers()) {
    paths << platform::libraryFolder() + '/' + name;
  }
  return paths;
}

void wipe(const std::function<void()>& completion) {
  base::shared<ZelvarSDK>()->reset();
  const auto& login = ZVLoginManager::sharedInstance();
  for (const ZelvarUserPtr& user : login->loginHistory()) login->deleteLoginHistory(user);
  // The login SDK's folder stays, since this phone is known by what lies there.
  LoginUsers& accounts = AuthexPlatformInfo::shared()->loginUsers;
  for (const QString& account : accounts.loginUserList()) accounts.forget(account);
  platform::UserDefaults::standard()->clear();
  platform::Keychain::shared()->startOver();  // no login could be stored in an unreadable one
  Queue::global().async([completion] {
    const QStringList kept = unsentNotes() + filesOfOtherApps();
    for (const QString& folder :
         {platform::documentsFolder(), platform::libraryFolder(), platform::temporaryFolder()}) {
      ZVFileUtils::deleteFileRecursive(folder, kept);
    }
    // Its last lines are still in memory, and name the user.
    NewQelSdkHelper::sharedInstance()->clearCurLog();
    if (completion) Queue::main().async(completion);
  });
}

}  // namespace

QString CloudSettingManager::fileCacheSize() {
  const int64_t size = offlineFileSize_;
  const int64_t now = base::clock().wallSeconds();
  if (std::abs(now - lastRefreshOfflineTime_) > kRecountSeconds) {  // the clock may be set back
    lastRefreshOfflineTime_ = now;
    Queue::global().async([self = shared_from_this()] { self->calculateFileCacheSize(); });
  }
  if (size == -1) return "正在计算...";
  return CloudStorageNum(static_cast<uint64_t>(size), 0).kmgStringForNumber(0, true);
}

void CloudSettingManager::calculateFileCacheSize() {
  offlineFileSize_ = platform::files::folderSize(platform::temporaryFolder()) +
                     static_cast<int64_t>(ZVLocalFileManager::sizeOfCache());
  NotificationCenter::shared()->postOnMain(kCloudSettingOfflineFileSizeChanged);
}

void CloudSettingManager::clearFileCache() {
  lastRefreshOfflineTime_ = base::clock().wallSeconds() - kRecountSeconds;
  offlineFileSize_ = 0;
  Queue::global().async(clearV1XCache);
  ZVLocalFileManager::clearCache();
  NotificationCenter::shared()->postOnMain(kFileCacheClearedNotification);
  ZVFileUtils::deleteFileRecursive(platform::temporaryFolder());
  NotificationCenter::shared()->postOnMain(kCloudSettingOfflineFileSizeChanged);
}

void CloudSettingManager::clearV1XCache() {
  const QString folder = platform::libraryFolder() + "/Zelvar/";
  if (!platform::files::exists(folder + "DiskFile")) return;
  for (const char* const name :
       {"DiskFile", "DiskFileVersion", "DiskTasks", "DiskThumb", "PhotoStreamThumb",
        "photoStreamCache", "fscache", "content_offsets.db", "diskfilecache.db",
        "diskfilethumbcache.db", "photostreamfilecache.db"}) {
    platform::files::remove(folder + name);
  }
}

void CloudSettingManager::resetApp(std::function<void()> completion) {
  // By then the per-user services have closed their databases, and the link has written its last
  // lines into the log, which name the user.
  const auto awaited = std::make_shared<QStringList>();
  *awaited << kLogoutFinishedNotification << kLinkLogoutEnded;
  const auto ended = [this, awaited, completion](const QString& name) {
    if (!awaited->removeOne(name)) return;
    if (awaited->isEmpty()) Queue::main().async([completion] { wipe(completion); });
    observer_.remove(name);
  };
  observer_.observe(kLogoutFinishedNotification,
                    [ended](const auto&) { ended(kLogoutFinishedNotification); });
  // An earlier user's may end meanwhile, too.
  observer_.observe(kLinkLogoutEnded, [ended, uid = ZVLoginManager::sharedInstance()->uid()](
                                          const platform::Notification& note) {
    if (note.value("uid") == uid) ended(kLinkLogoutEnded);
  });
  Queue::main().after(kLongestGoodbye, [ended] { ended(kLinkLogoutEnded); });
  ZVLoginManager::sharedInstance()->logoutWithTips();
}

void CloudSettingManager::uploadLogRequest(const QString& title, const QString& body,
                                           const QString& category, const QString& batchId,
                                           const QString& attachInfo) {
  sharedManager();  // hears the result
  const int64_t uin = ZVUserManager::sharedInstance()->uin();
  QVariantMap config{{"uin", qlonglong{uin != 0 ? uin : kNobody}},
                     {"title", title.isNull() ? "意见反馈" : title},
                     {"content", body.isNull() ? "意见反馈" : body}};
  if (!category.isEmpty()) config.insert("category", category);
  if (!batchId.isEmpty()) config.insert("batchId", batchId);
  if (!attachInfo.isEmpty()) config.insert("attachInfo", attachInfo);
  platform::logInfo(kModuleTask, "begin send log to qel!");
  const auto& link = NewQelSdkHelper::sharedInstance();
  link->flushLog();
  link->uploadLogWithConfig(config);
}
