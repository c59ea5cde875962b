#include "app/services/backup/engine/BackupRules.h"

#include "app/common/LogModules.h"
#include "app/common/NotificationNames.h"
#include "app/common/device/CloudNetworkUtils.h"
#include "app/services/account/CloudSettingManager.h"
#include "app/services/local/ZVAlbumsManager.h"
#include "platform/foundation/DeviceFacts.h"
#include "platform/foundation/Log.h"

namespace backup {
namespace {

constexpr double kLeastBatteryLevel = 0.15;
constexpr int64_t kPhotosAndVideos = 3;

bool isBatteryEnough() {
  const auto device = platform::DeviceFacts::current();
  const bool isCharging = device.battery != platform::DeviceFacts::Battery::unplugged;
  platform::logDebug(kModuleGalleryBackup, QString("Battery State:%1, Level:%2, isCharging:%3")
                                               .arg(static_cast<int>(device.battery))
                                               .arg(device.batteryLevel, 0, 'f')
                                               .arg(int{isCharging}));
  return isCharging || device.batteryLevel >= kLeastBatteryLevel;
}

struct Condition {
  bool (*holds)(const CloudSettingManager& settings);
  ConditionError code;
  const char* description;
  const char* reason;
  const char* suggestion;
  const char* logLine;
};

constexpr Condition kConditions[] = {
    {[](const CloudSettingManager& settings) { return settings.isAutoBackup(); }, kBackupOff,
     "没有开启自动备份", "没有自动备份的权限", "打开自动备份的权限",
     "checkCondition 没有开启自动备份"},
    {[](const CloudSettingManager&) { return ZVAlbumsManager::albumLibraryAccessible(); },
     kNoPhotoAccess, "没有访问照片的权限", "没有访问照片的权限", "打开访问照片的权限",
     "checkCondition 没有访问照片的权限"},
    {[](const CloudSettingManager&) { return CloudNetworkUtils::isNetworkEnable(); }, kWrongNetwork,
     "等待网络中", "当前没有网络", "请检查网络设置",
     "checkBackupAvailability 无网络不进行自动备份"},
    {[](const CloudSettingManager& settings) {
       return CloudNetworkUtils::isWifi() || settings.autoBackupAllNet();
     },
     kWrongNetwork, "仅在wifi下自动备份", "没有自动备份的权限", "关闭仅在wifi下自动备份的设置",
     "checkBackupAvailability 仅在WiFi下自动备份"},
    {[](const CloudSettingManager& settings) {
       return settings.backupEnableWhenLowBattery() || isBatteryEnough();
     },
     kLowBattery, "没有开启低电量自动备份", "没有自动备份的权限", "打开低电量自动备份的权限",
     "checkCondition 没有开启低电量自动备份"},
};

}  // namespace

platform::Error checkCondition() {
  for (const Condition& condition : kConditions) {
    if (condition.holds(*CloudSettingManager::sharedManager())) continue;
    platform::logDebug(kModuleGalleryBackup, condition.logLine);
    return {
        ZVAlbumBackupErrorDomain2,
        condition.code,
        condition.description,
        {{kFailureReasonKey, condition.reason}, {kRecoverySuggestionKey, condition.suggestion}}};
  }
  return {};
}

ZVAssetInfoList admittedAssets(const ZVAssetInfoList& assets) {
  const auto& settings = CloudSettingManager::sharedManager();
  const int64_t type = settings->backupAssetType();
  const bool isSmart = settings->intelligentFilter();
  ZVAssetInfoList admitted;
  ZVAssetInfoList setAside;
  for (const ZVAssetInfoPtr& asset : assets) {
    if (isSmart && (asset->isScreenshot() || asset->isLowQuality())) continue;
    const bool isWanted = type == kPhotosAndVideos || type == static_cast<int64_t>(asset->type());
    (isWanted ? admitted : setAside).push_back(asset);
  }
  platform::logDebug(
      kModuleGalleryBackup,
      QString("保存未备份队列 items.count:%1, backupAssetType:%2, enableIntelligentFilter:%3, "
              "deleteArray count:%4,  deleteFirstAsset:%5, deleteLastAsset:%6")
          .arg(admitted.size())
          .arg(type)
          .arg(int{isSmart})
          .arg(setAside.size())
          .arg(setAside.empty() ? QString() : setAside.front()->localID(),
               setAside.empty() ? QString() : setAside.back()->localID()));
  return admitted;
}

}  // namespace backup
