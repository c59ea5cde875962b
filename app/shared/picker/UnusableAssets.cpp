#include "app/shared/picker/UnusableAssets.h"

#include "app/services/local/ZVAssetInfo.h"

UnusableAssets::Reason UnusableAssets::reasonFor(const ZVAssetInfo& asset) {
  if (!asset.url().text().isEmpty()) return Reason::none;
  return asset.iCloudOptimizedPhoto() ? Reason::onlyInCloud : Reason::damaged;
}

UnusableAssets UnusableAssets::among(const ListSection& assets) {
  UnusableAssets found;
  for (const ListItem& item : assets) {
    const Reason reason = reasonFor(*item.as<ZVAssetInfo>());
    if (reason == Reason::none) continue;
    found.items.push_back(item);
    if (reason == Reason::onlyInCloud) {
      found.message = "有部分选中图片尚未从iCloud下载，请在系统相册中下载到本地后重新尝试";
    } else if (found.message.isEmpty()) {
      found.message = "有部分照片已损坏，无法备份";
    }
  }
  return found;
}
