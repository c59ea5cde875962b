#pragma once

#include <QVariant>
#include <atomic>
#include <functional>
#include <optional>

#include "app/services/account/ZVServiceManager.h"
#include "platform/foundation/NotificationCenter.h"

/// The current user's settings, each on disk when its setter returns, and the app's maintenance:
/// the file cache, the log upload, the reset. Any thread.
class CloudSettingManager final : public ZVServiceProtocol,
                                  public std::enable_shared_from_this<CloudSettingManager> {
 public:
  static const std::shared_ptr<CloudSettingManager>& sharedManager();
  CloudSettingManager();

  /// After a login by hand there is no screen lock, whatever became of the last one's removal.
  void willLogin() override;
  /// Removes the screen lock.
  void willLogout() override;

  // ---- The screen lock, and how many wrong codes were entered at each of its doors. The setters
  // return false when the disk refuses the change. A full one takes the counts and the last mark.

  /// Null when there is no lock. The code lies in the keychain; while that cannot be read, the
  /// answer is a text that no entry matches.
  QString screenLockStr() const;
  bool setScreenLockStr(const QString& code);
  int64_t screenLockModifyVerifyCount() const;
  bool setScreenLockModifyVerifyCount(int64_t count);
  int64_t screenLockCloseVerifyCount() const;
  bool setScreenLockCloseVerifyCount(int64_t count);
  int64_t screenLockEnterAppVerifyCount() const;
  bool setScreenLockEnterAppVerifyCount(int64_t count);
  /// No code is taken any more: the tries are used up, or the user has given the lock up.
  bool screenLockLimitReached() const;
  bool setScreenLockLimitReached(bool reached);

  // ---- Photo backup. These setters post ZVAlbumBackupSettingDidChangedNotification, later.

  /// 0 is no automatic backup.
  int64_t backupAssetType() const;
  void setBackupAssetType(int64_t type);
  bool isAutoBackup() const { return backupAssetType() != 0; }
  bool autoBackupAllNet() const;
  void setAutoBackupAllNet(bool on);
  bool compressVideoBackup() const;
  void setCompressVideoBackup(bool on);
  bool intelligentFilter() const;
  void setIntelligentFilter(bool on);
  bool backupEnableWhenLowBattery() const;
  void setBackupEnableWhenLowBattery(bool on);

  // ---- What the backup filter has learned.

  bool NotUseIdFilter() const;
  void setNotUseIdFilter(bool on);
  bool requestCloudAssetIdSuccess() const;
  void setRequestCloudAssetIdSuccess(bool success);
  bool requestCloudAssetIdAndSizeSuccess() const;
  void setRequestCloudAssetIdAndSizeSuccess(bool success);

  // ---- Others.

  int64_t lastRecyclebinViewOrder() const;
  void setLastRecyclebinViewOrder(int64_t order);
  /// One for all users.
  QVariant addressBookLastBackupDate() const;
  void setAddressBookLastBackupDate(const QVariant& date);
  /// Bytes; nullopt until the service has told.
  std::optional<int64_t> maxUploadFlowSizePreDay() const;
  void setMaxUploadFlowSizePreDay(int64_t bytes);
  std::optional<int64_t> uploadedFlowSizeToday() const;
  void setUploadedFlowSizeToday(int64_t bytes);
  /// True once the setter has been called, with whatever value.
  bool notFirstFetchShareList() const;
  void setNotFirstFetchShareList(bool value);
  /// 0 any network, 1 Wi-Fi only. The stored value is read only after a reload was asked for. The
  /// app itself goes by autoBackupAllNet().
  uint64_t userAllowedUploadNetwork();
  void setReloadAllowNetworkType(bool reload) { reloadAllowNetworkType_ = reload; }

  // ---- The file cache. Each new size is announced by kCloudSettingOfflineFileSizeChanged.

  bool fileCacheSizeReady() const { return offlineFileSize_ != -1; }
  /// The size as known, for display; starts a new count when the last is ten seconds old.
  QString fileCacheSize();
  /// These three work on the disk before they return.
  void calculateFileCacheSize();
  void clearFileCache();
  static void clearV1XCache();

  // ---- Maintenance.

  /// Signs out, and when that is over wipes the settings and files. The completion comes on main.
  void resetApp(std::function<void()> completion = {});
  /// Sends the last day's log; kQelLoguploadResultNotify tells how it went.
  static void uploadLogRequest(const QString& title, const QString& body, const QString& category,
                               const QString& batchId = {}, const QString& attachInfo = {});

 private:
  void removeScreenLock();

  std::atomic<int64_t> offlineFileSize_ = -1;
  std::atomic<int64_t> lastRefreshOfflineTime_ = 0;
  std::atomic<uint64_t> allowNetworkType_ = 0;
  std::atomic<bool> reloadAllowNetworkType_ = false;
  platform::Observer observer_{this};
};
