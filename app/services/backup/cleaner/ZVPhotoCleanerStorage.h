#pragma once

#include <span>

#include "app/services/backup/cleaner/PhotoSelection.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/ui/Object.h"

class ZVPhotoCleanerStorage;

class ZVPhotoCleanerStorageDelegate {
 public:
  virtual ~ZVPhotoCleanerStorageDelegate() = default;
  virtual void mediaStorageSelectionStateChanged(ZVPhotoCleanerStorage&) {}
  /// The photos have been reloaded, or others are shown. The selection may have shrunk with them.
  virtual void mediaStorageDidUpdatePhotos(ZVPhotoCleanerStorage&) {}
};

/// Photos that the backup filter has sorted out, in sections, and the selection among them: the
/// data of a screen. Reloads itself with each result of the filter. Main thread.
class ZVPhotoCleanerStorage : public ui::Object {
 public:
  /// 1536 bytes are "KB", "1.5KB" and 1.5.
  struct SizeText {
    QString unit;
    QString text;
    float value = 0;
  };
  static SizeText convertFileSize(int64_t bytes);

  ZVPhotoCleanerStorage();
  void setDelegate(ui::Weak<ZVPhotoCleanerStorageDelegate> delegate) { delegate_ = delegate; }

  virtual void reloadData() = 0;
  /// The data are final.
  virtual bool didSynchronized() const { return true; }
  /// What is shown; no section is empty.
  virtual std::span<const ZVAssetInfoList> photoGroups() const = 0;
  /// One for each section, or none.
  virtual QStringList groupTitles() const { return {}; }
  /// All that it holds, shown or not.
  virtual size_t numberOfPhotos() const = 0;

  const ItemSet& selectedPhotos() { return selection().items(); }
  bool isAllItemsSelected();
  SizeText selectedItemsSize() { return convertFileSize(selection().bytes()); }
  void selectItems(const ZVAssetInfoList& photos);
  void deselectItems(const ZVAssetInfoList& photos);
  void selectAllItems();
  void deselectAllItems();

  /// `problem` is for the user; it is empty when they have refused, or nothing was selected.
  using Finish = std::function<void(bool success, const QString& problem)>;
  /// The phone asks the person first. Answers on main.
  void deleteSelectedItemsWithFinish(Finish finish);

 protected:
  /// Of the photos that are shown.
  virtual PhotoSelection& selection() = 0;
  void didUpdatePhotos();

 private:
  void selectionChanged();

  ui::Weak<ZVPhotoCleanerStorageDelegate> delegate_;
  platform::Observer observer_{this};
};
