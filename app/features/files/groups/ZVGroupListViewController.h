#pragma once

#include "app/shared/screens/list/ZVBaseViewController.h"
#include "sdk/cloud/model/ModelTypes.h"

/// The grid of the user's picture groups; its last cell makes a new one. Main thread.
class ZVGroupListViewController : public ZVBaseViewController {
 public:
  ZVGroupListViewController();

  void beginLoadData(bool refresh) override;
  void viewDidLoad() override;
  void reloadThumbData() override;

 protected:
  virtual void didSelectedObject(const ZelvarGroupPtr& group);
  std::shared_ptr<ZVCollectionViewFlowLayout> makeLayout() const override;

 private:
  void setGroups(const ZelvarGroupList& groups);
  CloudLists shownLists() const override { return {.kinds = CloudLists::pictureGroups}; }
  using ZVBaseViewController::cellForItemAtIndexPath;
  ui::CellPtr cellForItemAtIndexPath(ui::CollectionView& list, ui::IndexPath path) override;
  void didSelectItemAtIndexPath(ui::CollectionView& list, ui::IndexPath path) override;
};
