#include "app/features/settings/rows/ZVBackupSettingItem.h"

#include "app/services/account/CloudSettingManager.h"
#include "app/shared/views/messages/ZVMessageTip.h"

namespace {

using Settings = CloudSettingManager;
using enum ZVSettingName;

/// A row that stands for one flag, or for its negation.
struct Flag {
  ZVSettingName name;
  bool (Settings::*read)() const;
  void (Settings::*write)(bool);
  bool whenSelected;
};

constexpr Flag kFlags[] = {
    {wifiOnly, &Settings::autoBackupAllNet, &Settings::setAutoBackupAllNet, false},
    {intelligentFilter, &Settings::intelligentFilter, &Settings::setIntelligentFilter, true},
    {pauseOnLowBattery, &Settings::backupEnableWhenLowBattery,
     &Settings::setBackupEnableWhenLowBattery, false},
    {compressedVideo, &Settings::compressVideoBackup, &Settings::setCompressVideoBackup, true},
    {originalVideo, &Settings::compressVideoBackup, &Settings::setCompressVideoBackup, false},
};

const Flag* flagOf(ZVSettingName name) {
  const Flag* const flag = std::ranges::find(kFlags, name, &Flag::name);
  return flag == std::end(kFlags) ? nullptr : flag;
}

/// Its bit in the backup's asset type; 0 for the other rows.
int64_t assetBitOf(ZVSettingName name) {
  return name == backupPhotos ? 1 : name == backupVideos ? 2 : 0;
}

bool isStored(ZVSettingName name) {
  const Settings& settings = *Settings::sharedManager();
  const Flag* const flag = flagOf(name);
  return flag ? (settings.*flag->read)() == flag->whenSelected
              : (settings.backupAssetType() & assetBitOf(name)) != 0;
}

}  // namespace

ZVBackupSettingItem::ZVBackupSettingItem(ZVSettingName name)
    : ZVSettingItem(name), selected_(isStored(name)) {}

void ZVBackupSettingItem::setSelected(bool selected) {
  selected_ = selected;
  Settings& settings = *Settings::sharedManager();
  if (const Flag* const flag = flagOf(name())) {
    (settings.*flag->write)(selected == flag->whenSelected);
  } else if (const int64_t bit = assetBitOf(name())) {
    const int64_t type = settings.backupAssetType();
    settings.setBackupAssetType(selected ? type | bit : type & ~bit);
  } else {
    return;
  }
  if (isStored(name()) != selected) ZVMessageTip::error("设置保存失败，请重试");
}
