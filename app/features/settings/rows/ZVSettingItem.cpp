#include "app/features/settings/rows/ZVSettingItem.h"

#include "app/services/account/CloudSettingManager.h"

namespace {

using enum ZVSettingName;
using enum ZVSettingType;

struct Row {
  ZVSettingName name;
  ZVSettingType type;
  const char* title;
  std::optional<int32_t> statCode = {};
  const char* subTitle = nullptr;
};

constexpr Row kRows[] = {
    {backup, disclosure, "备份设置", 33021},
    {security, disclosure, "安全与隐私", 33022},
    {invite, disclosure, "邀请好友使用", 33025},
    {about, disclosure, "关于Zelvar", 33026},
    {help, disclosure, "帮助与反馈", 33027},
    {clearCache, value, "清空本地缓存", 33028},
    {restore, value, "恢复初始设置", 33029},
    {logOut, action, "退出当前账号", 33030},
    {debug, action, "调试"},
    {backupPhotos, toggle, "自动备份照片"},
    {backupVideos, toggle, "自动备份视频"},
    {wifiOnly, toggle, "仅在WIFI环境下自动备份"},
    {intelligentFilter, toggle, "自动备份时智能过滤照片", {}, "智能过滤截图、低质量图"},
    {pauseOnLowBattery, toggle, "电量低于15%暂停自动备份"},
    {compressedVideo, check, "高清", {}, "文件更小，在线播放更流畅"},
    {originalVideo, check, "原画", {}, "原始文件，在线播放可能卡顿"},
};

}  // namespace

ZVSettingItem::ZVSettingItem(ZVSettingName name) : name_(name) {
  const Row* const row = std::ranges::find(kRows, name, &Row::name);
  if (row == std::end(kRows)) return;
  type_ = row->type;
  title_ = row->title;
  subTitle_ = row->subTitle;
  statCode_ = row->statCode;
}

QString ZVSettingItem::subTitle() const {
  return name_ == clearCache ? CloudSettingManager::sharedManager()->fileCacheSize() : subTitle_;
}

bool ZVSettingItem::disabled() const {
  return disabled_ ||
         (name_ == clearCache && !CloudSettingManager::sharedManager()->fileCacheSizeReady());
}
