#pragma once

#include <QVariant>
#include <atomic>
#include <functional>
#include <optional>

#include "app/common/settings/CloudUserDefaultsUtils.h"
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
  void setBackupAssetType(int64_t type) { setBackupSetting(qlonglong{type}, kAssetType); }
  bool isAutoBackup() const { return backupAssetType() != 0; }
  bool autoBackupAllNet() const;
  void setAutoBackupAllNet(bool on) { setBackupSetting(on, kAllNetworks); }
  bool compressVideoBackup() const;
  void setCompressVideoBackup(bool on) { setBackupSetting(on, kCompressVideo); }
  bool intelligentFilter() const;
  void setIntelligentFilter(bool on) { setBackupSetting(on, kIntelligentFilter); }
  bool backupEnableWhenLowBattery() const;
  void setBackupEnableWhenLowBattery(bool on) { setBackupSetting(on, kLowBattery); }

  // ---- What the backup filter has learned.

  bool NotUseIdFilter() const { return Defaults::boolForUserKey(kNoIdFilter); }
  void setNotUseIdFilter(bool on) { Defaults::setUserBool(on, kNoIdFilter); }
  bool requestCloudAssetIdSuccess() const { return Defaults::boolForUserKey(kHasAssetIds); }
  void setRequestCloudAssetIdSuccess(bool success) { Defaults::setUserBool(success, kHasAssetIds); }
  bool requestCloudAssetIdAndSizeSuccess() const {
    return Defaults::boolForUserKey(kHasAssetSizes);
  }
  void setRequestCloudAssetIdAndSizeSuccess(bool success) {
    Defaults::setUserBool(success, kHasAssetSizes);
  }

  // ---- Others.

  int64_t lastRecyclebinViewOrder() const { return Defaults::integerForUserKey(kBinOrder); }
  void setLastRecyclebinViewOrder(int64_t order) { Defaults::setUserInteger(order, kBinOrder); }
  /// One for all users.
  QVariant addressBookLastBackupDate() const { return Defaults::objectForKey(kAddressBookDate); }
  void setAddressBookLastBackupDate(const QVariant& date) {
    Defaults::setObject(date, kAddressBookDate);
  }
  /// Bytes; nullopt until the service has told.
  std::optional<int64_t> maxUploadFlowSizePreDay() const { return storedNumber(kDailyLimit); }
  void setMaxUploadFlowSizePreDay(int64_t bytes) { Defaults::setUserInteger(bytes, kDailyLimit); }
  std::optional<int64_t> uploadedFlowSizeToday() const { return storedNumber(kUploadedToday); }
  void setUploadedFlowSizeToday(int64_t bytes) { Defaults::setUserInteger(bytes, kUploadedToday); }
  /// True once the setter has been called, with whatever value.
  bool notFirstFetchShareList() const {
    return Defaults::objectForUserKey(kHasFetchedShares).isValid();
  }
  void setNotFirstFetchShareList(bool value) { Defaults::setUserBool(value, kHasFetchedShares); }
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
  using Defaults = CloudUserDefaultsUtils;

  static constexpr const char* kScreenLock = "USER_DEFAULTS_SCREEN_LOCK";
  static constexpr const char* kAssetType = "_BackupAT_";
  static constexpr const char* kAllNetworks = "_AutoBackupAllNet_";
  static constexpr const char* kCompressVideo = "_BackupCompressVideo_";
  static constexpr const char* kIntelligentFilter = "_IntelligentFilter_";
  static constexpr const char* kLowBattery = "_BackupLBE_";
  static constexpr const char* kNoIdFilter = "ZV_IOS_FILE_UPLOAD_ID_AND_SIZE_KESTO";
  static constexpr const char* kHasAssetIds = "__kRequestCloudAssetIdSuccess__KESTO";
  static constexpr const char* kHasAssetSizes = "__kRequestCloudAssetIdAndSizeSuccess__KESTO";
  static constexpr const char* kBinOrder = "LastRecyclebinViewOrder_v3";
  static constexpr const char* kAddressBookDate = "LastAddressBookBackupDate_v3";
  static constexpr const char* kDailyLimit = "__MaxUploadFlowSizePreDay";
  static constexpr const char* kUploadedToday = "__UploadedFlowSizeToday";
  static constexpr const char* kHasFetchedShares = "notFirstFetchShareList";
  static constexpr const char* kAllowedNetwork = "allowedTransferNetwork";

  static void setBackupSetting(const QVariant& value, const QString& key);
  static std::optional<int64_t> storedNumber(const QString& key);
  void removeScreenLock();

  std::atomic<int64_t> offlineFileSize_ = -1;
  std::atomic<int64_t> lastRefreshOfflineTime_ = 0;
  std::atomic<uint64_t> allowNetworkType_ = 0;
  std::atomic<bool> reloadAllowNetworkType_ = false;
  platform::Observer observer_{this};
};
