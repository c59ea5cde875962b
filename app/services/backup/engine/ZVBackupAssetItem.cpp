#include "app/services/backup/engine/ZVBackupAssetItem.h"

#include "sdk/cloud/model/ModelTable.h"

const platform::RecordTable& ZVBackupAssetItem::fields() {
  return cloud::tableOf<Self>();
}

ZVBackupAssetItemPtr ZVBackupAssetItem::assetItemWithInfo(const ZVAssetInfoPtr& asset) {
  auto item = std::make_shared<ZVBackupAssetItem>();
  item->setAssetInfo(asset);
  item->setCreateTime(static_cast<double>(asset->takenDate().toMSecsSinceEpoch()) / 1000);
  return item;
}

QString ZVBackupAssetItem::fileName() const {
  const QString stored = read(fileName_);
  const ZVAssetInfoPtr asset = assetInfo();
  return stored.isEmpty() && asset ? asset->filename() : stored;
}

QString ZVBackupAssetItem::description() const {
  const ZVAssetInfoPtr asset = assetInfo();
  return QString("ZVBackupAssetItem: 0x%1\n{state: %2\nassetInfo: %3\n}\n\n")
      .arg(QString::number(reinterpret_cast<quintptr>(this), 16),
           QString::number(static_cast<int>(state())), asset ? asset->description() : QString());
}

bool ZVBackupAssetItem::isEqual(const platform::Model& other) const {
  const auto* const item = dynamic_cast<const ZVBackupAssetItem*>(&other);
  return item && item->assetInfo() == assetInfo();
}

size_t ZVBackupAssetItem::hash() const {
  const ZVAssetInfoPtr asset = assetInfo();
  return asset ? qHash(asset->localID()) : 0;
}
