#include "app/services/backup/filter/AssetDigests.h"

#include "app/common/LogModules.h"
#include "app/common/files/ZVFileManager.h"
#include "platform/foundation/Log.h"

namespace {

/// A save and a pass of the filter cost by the size of the library, so digests share them.
constexpr double kBatchSeconds = 1;

QString storagePath() {
  return ZVFileManager::pathOfStorageObjectWithFolderName("Filter", "AssetDigests.bin", false);
}

}  // namespace

AssetDigests::AssetDigests(platform::Queue queue, platform::Block arrived)
    : queue_(std::move(queue)),
      arrived_(std::move(arrived)),
      stored_(ZVFileManager::loadObjectFromObjectPath<>(storagePath()).toMap()) {}

QByteArray AssetDigests::known(const ZVAssetInfo& asset) const {
  const QByteArray fresh = asset.sha();
  return fresh.isNull() ? stored_.value(asset.contentID()).toByteArray() : fresh;
}

std::optional<QByteArray> AssetDigests::request(const ZVAssetInfoPtr& asset) {
  const QString id = asset->contentID();
  if (const QByteArray digest = known(*asset); !digest.isNull()) {
    if (std::exchange(stored_[id], digest) != digest) planSave();
    return digest;
  }
  if (unreadable_.contains(id)) return QByteArray();
  if (requested_.contains(id)) return std::nullopt;
  requested_ << id;
  readingQueue_.async([weak = weak_from_this(), queue = queue_, asset, id] {
    if (weak.expired()) return;
    const bool isRead = asset->calculateSha();
    queue.async([weak, id, isRead] {
      if (const auto self = weak.lock()) self->didRead(id, isRead);
    });
  });
  return std::nullopt;
}

void AssetDigests::didRead(const QString& id, bool isRead) {
  requested_.remove(id);  // the asset may have left the phone, and come back without its digest
  if (!isRead) unreadable_ << id;
  announce_.plan(kBatchSeconds, arrived_);
}

void AssetDigests::planSave() {
  save_.plan(kBatchSeconds, [this] {
    if (ZVFileManager::storageObject(stored_, storagePath())) return;
    platform::logError(kModuleFileManager, "cannot store the digests of assets");
  });
}
