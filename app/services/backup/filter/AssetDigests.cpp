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
    store(id, digest);
    return digest;
  }
  if (unreadable_.contains(id)) return QByteArray();
  if (requested_.contains(id)) return std::nullopt;
  requested_ << id;
  readingQueue_.async([weak = weak_from_this(), queue = queue_, asset, id] {
    if (weak.expired()) return;
    const QByteArray digest = asset->calculateSha() ? asset->sha() : QByteArray();
    queue.async([weak, id, digest] {
      if (const auto self = weak.lock()) self->didRead(id, digest);
    });
  });
  return std::nullopt;
}

void AssetDigests::didRead(const QString& id, const QByteArray& digest) {
  requested_.remove(id);
  if (digest.isNull()) {
    unreadable_ << id;
  } else {
    store(id, digest);
  }
  announce_.plan(kBatchSeconds, arrived_);
}

void AssetDigests::store(const QString& id, const QByteArray& digest) {
  if (std::exchange(stored_[id], digest) == digest) return;
  save_.plan(kBatchSeconds, [this] {
    if (ZVFileManager::storageObject(stored_, storagePath())) return;
    platform::logError(kModuleFileManager, "cannot store the digests of assets");
  });
}
