#pragma once

#include "app/routes/ZVSchemeHandlerDelegate.h"
#include "app/services/backup/cleaner/ZVPhotoCleanerStorage.h"
#include "app/shared/screens/list/ZVBaseViewController.h"

/// The grid of the cleaner and of the filter screen: a storage's photos in four columns, always in
/// edit mode. The storage owns the selection; the list's own is a copy of it. Main thread.
class StoredPhotosViewController : public ZVBaseViewController,
                                   public ZVPhotoCleanerStorageDelegate,
                                   public ZVSchemeHandlerDelegate {
 public:
  void viewDidLoad() override;
  void refreshTitle() override {}

 protected:
  StoredPhotosViewController();

  virtual ZVPhotoCleanerStorage& mediaStorage() const = 0;
  /// Brings the screen's bars up to date with the storage.
  virtual void updateControls() = 0;
  void selectAction();

  void mediaStorageDidUpdatePhotos(ZVPhotoCleanerStorage& storage) override;
  void mediaStorageSelectionStateChanged(ZVPhotoCleanerStorage& storage) override;

 private:
  void toggle(const ListItem& item);

  ListViewClass cellClass() const override;
  ListViewClass headerClass() const override;
  std::shared_ptr<ZVCollectionViewFlowLayout> makeLayout() const override;
  void thumbSelectItemWithIndexPath(ui::IndexPath path) override { toggle(itemAt(path)); }
  void didSelectedWithSectionIndex(ZVCollectionResuableHeaderView&, int section,
                                   bool isSelected) override;
  void containerDidSelectItemAtIndexPath(ZVContainerViewController& container,
                                         ui::IndexPath path) override;
};
