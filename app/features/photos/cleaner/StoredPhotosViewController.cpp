#include "app/features/photos/cleaner/StoredPhotosViewController.h"

#include "app/shared/picker/ZVUploadThumbCell.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Screen.h"

namespace {

constexpr int kColumns = 4;
constexpr double kPhotoGap = 1;
constexpr double kSectionHeaderHeight = 44;

class ZVPhotoPickerSectionHeaderView final : public ZVCollectionResuableHeaderView {
 public:
  ZVPhotoPickerSectionHeaderView() {
    textLabel()->setFont(ui::systemFont(16));
    setCheckedButtonBottomSpace(10);
  }
};

}  // namespace

StoredPhotosViewController::StoredPhotosViewController() {
  selectedUseCheckButton = true;
  setHidesBottomBarWhenPushed(true);
}

void StoredPhotosViewController::viewDidLoad() {
  ZVBaseViewController::viewDidLoad();
  view()->setBackgroundColor(Qt::white);
  collectionView()->setBackgroundColor(Qt::white);
  setEditing(true);
  mediaStorage().setDelegate(this);
}

ListViewClass StoredPhotosViewController::cellClass() const {
  return ListViewClass::of<ZVUploadThumbCell>();
}

ListViewClass StoredPhotosViewController::headerClass() const {
  return ListViewClass::of<ZVPhotoPickerSectionHeaderView>();
}

std::shared_ptr<ZVCollectionViewFlowLayout> StoredPhotosViewController::makeLayout() const {
  const double width = ui::Screen::main().size().width();
  const double side = (width - (kColumns - 1) * kPhotoGap) / kColumns;
  auto layout = std::make_shared<ZVCollectionViewFlowLayout>();
  layout->setItemSpacing(kPhotoGap);
  layout->setLineSpacing(kPhotoGap);
  layout->setItemSize({side, side});
  layout->setHeaderSize({width, kSectionHeaderHeight});
  return layout;
}

// ---- From the storage.

void StoredPhotosViewController::mediaStorageDidUpdatePhotos(ZVPhotoCleanerStorage& storage) {
  ListSections sections;
  for (const ZVAssetInfoList& photos : storage.photoGroups()) {
    sections.emplace_back(photos.begin(), photos.end());
  }
  // The filter reports every second while a backup runs, and a reload makes the thumbnails blink.
  if (sections.empty() || sections != sectionArray()) {
    const QStringList titles = storage.groupTitles();
    editSections([&](ListSections& data) { data = std::move(sections); });
    setHeadersArray({titles.begin(), titles.end()});
    selectedSet() = storage.selectedPhotos();
    reloadThumbData();
  }
  mediaStorageSelectionStateChanged(storage);
}

void StoredPhotosViewController::mediaStorageSelectionStateChanged(ZVPhotoCleanerStorage& storage) {
  selectedSet() = storage.selectedPhotos();
  thumbReloadSelectedStyleAnimated(true);
  updateControls();
}

// ---- To the storage.

void StoredPhotosViewController::selectAction() {
  ZVPhotoCleanerStorage& storage = mediaStorage();
  storage.isAllItemsSelected() ? storage.deselectAllItems() : storage.selectAllItems();
}

void StoredPhotosViewController::toggle(const ListItem& item) {
  const ZVAssetInfoPtr photo = item.as<ZVAssetInfo>();
  if (!photo) return;
  ZVPhotoCleanerStorage& storage = mediaStorage();
  storage.selectedPhotos().contains(item) ? storage.deselectItems({photo})
                                          : storage.selectItems({photo});
}

void StoredPhotosViewController::didSelectedWithSectionIndex(ZVCollectionResuableHeaderView&,
                                                             int section, bool isSelected) {
  ZVPhotoCleanerStorage& storage = mediaStorage();
  if (section < 0 || section >= std::ssize(storage.photoGroups())) return;
  const ZVAssetInfoList& photos = storage.photoGroups()[section];
  isSelected ? storage.selectItems(photos) : storage.deselectItems(photos);
}

/// The preview has changed the copy. Its item is found again: the list may have changed below it.
void StoredPhotosViewController::containerDidSelectItemAtIndexPath(ZVContainerViewController&,
                                                                   ui::IndexPath) {
  const ListSection items = itemArray();
  const auto changed = std::ranges::find_if(items, [this](const ListItem& item) {
    return selectedSet().contains(item) != mediaStorage().selectedPhotos().contains(item);
  });
  changed != items.end() ? toggle(*changed) : mediaStorageSelectionStateChanged(mediaStorage());
}
