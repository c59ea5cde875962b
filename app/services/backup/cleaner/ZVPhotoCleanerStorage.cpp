#include "app/services/backup/cleaner/ZVPhotoCleanerStorage.h"

#include "app/common/NotificationNames.h"
#include "app/services/local/ZVAlbumsManager.h"
#include "platform/photos/PhotoLibrary.h"

ZVPhotoCleanerStorage::SizeText ZVPhotoCleanerStorage::convertFileSize(int64_t bytes) {
  if (bytes == 0) return {"MB", "0MB", 0};
  for (const auto& [shift, unit] : {std::pair{30, "GB"}, {20, "MB"}, {10, "KB"}}) {
    if (bytes < int64_t{1} << shift) continue;
    const float value = static_cast<float>(bytes) / static_cast<float>(1 << shift);
    const int decimals = value > 100 && shift < 30 ? 0 : 1;
    return {unit, QString::asprintf("%.*f%s", decimals, double{value}, unit), value};
  }
  return {"B", QString::number(bytes) + 'B', static_cast<float>(bytes)};
}

ZVPhotoCleanerStorage::ZVPhotoCleanerStorage() {
  // Also without the cloud's list, or deleted photos would stay on the screen while offline.
  observer_.observe(kZVPhotoFilterFinishNotification, [this](const auto&) { reloadData(); });
}

bool ZVPhotoCleanerStorage::isAllItemsSelected() {
  size_t shown = 0;
  for (const ZVAssetInfoList& section : photoGroups()) shown += section.size();
  return shown > 0 && selectedPhotos().size() == shown;
}

void ZVPhotoCleanerStorage::selectItems(const ZVAssetInfoList& photos) {
  selection().add(photos);
  selectionChanged();
}

void ZVPhotoCleanerStorage::deselectItems(const ZVAssetInfoList& photos) {
  selection().remove(photos);
  selectionChanged();
}

void ZVPhotoCleanerStorage::selectAllItems() {
  for (const ZVAssetInfoList& section : photoGroups()) selection().add(section);
  selectionChanged();
}

void ZVPhotoCleanerStorage::deselectAllItems() {
  selection() = {};
  selectionChanged();
}

void ZVPhotoCleanerStorage::deleteSelectedItemsWithFinish(Finish finish) {
  if (selectedPhotos().isEmpty()) return finish(false, {});
  ZVAlbumsManager::deleteAssetInfosFromSystemAlbum(
      selection().photos(),
      platform::onMain([finish = std::move(finish)](bool success, const platform::Error& error) {
        finish(success, error.code == platform::photos::kRefusedByUser ? "" : error.text);
      }));
}

void ZVPhotoCleanerStorage::didUpdatePhotos() {
  if (const auto delegate = delegate_.lock()) delegate->mediaStorageDidUpdatePhotos(*this);
}

void ZVPhotoCleanerStorage::selectionChanged() {
  if (const auto delegate = delegate_.lock()) delegate->mediaStorageSelectionStateChanged(*this);
}
