#pragma once

#include "app/shared/filelist/ListLoader.h"
#include "app/shared/filelist/ZVBaseTypeViewController.h"

class PlaceLookup;

/// The base of the grids of cloud photos: sections by day with the names of their places, zoom,
/// the date slider, selection and its actions. Main thread.
class PhotoGridViewController : public ZVBaseTypeViewController {
 public:
  PhotoGridViewController();

  void viewDidLoad() override;
  void reloadThumbData() override;
  void moreItemAction() override;
  bool shouldPushToContainerViewController() const override;

 protected:
  /// Takes the place of any request that is still running.
  void load(ListLoader::Request request);
  CloudLists shownLists() const override {
    return {.kinds = CloudLists::pictures | CloudLists::videos};
  }
  /// The sections or the names of their places have changed.
  virtual void contentDidChange() {}

  bool offersSelectAll() const override { return true; }
  ListViewClass thumbCellClass() const override;
  ListViewClass headerClass() const override;
  std::shared_ptr<ZVCollectionViewFlowLayout> makeLayout() const override;
  int64_t listCellActionMenus() const override { return kListActionNone; }
  void makeToolBarItems() override;
  QString footerViewText() const override;
  ZVEmptyView::Ptr makeEmptyView() override;
  ui::CellPtr viewForElement(ui::CollectionView& list, ui::ElementKind kind,
                             ui::IndexPath path) override;
  void resetSlider(ZVSlider& slider, const ListItem& item) override;

 private:
  void didLoad(ListLoader::Content& content, const ListLoader::Status& status);
  QString placeOfSection(int section) const;
  void didLearnPlaces();
  void editPlaceAction();

  ListLoader loader_;
  std::shared_ptr<PlaceLookup> placeLookup_;
};
