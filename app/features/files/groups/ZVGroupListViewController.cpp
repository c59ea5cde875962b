#include "app/features/files/groups/ZVGroupListViewController.h"

#include "app/features/files/groups/GroupActions.h"
#include "app/features/files/groups/GroupViews.h"
#include "app/features/files/groups/ZVGroupImageViewController.h"
#include "app/services/account/reports/ZVStatisticsReportManager.h"
#include "base/Process.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/ui/pages/NavigationController.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarGroup.h"

namespace {

const std::string kGroupCell = "t_groupCell";
const std::string kAddCell = "l_groupAdd";

}  // namespace

ZVGroupListViewController::ZVGroupListViewController() {
  refreshType = kRefreshTop;
  shouldUseLoadingTitleView = true;
  setTitle("分组照片");
  navigationItem()->setBackTitle("");
}

void ZVGroupListViewController::viewDidLoad() {
  ZVBaseViewController::viewDidLoad();
  collectionView()->registerCell(kGroupCell, ListViewClass::of<ZVGroupCollectionViewCell>().make);
  collectionView()->registerCell(kAddCell, ListViewClass::of<ZVGroupAddCollectionViewCell>().make);
  setGroups({});
  startLoad(true);
}

void ZVGroupListViewController::beginLoadData(bool refresh) {
  if (!refresh) return;  // the first load brings all, so there is no next page
  ZVBaseViewController::beginLoadData(refresh);
  base::shared<ZelvarSDK>()->fetchGroupList(
      platform::onMain(weakly([this](const ZelvarGroupList& groups, const platform::Error& error) {
        if (!error) setGroups(groups);
        endLoadData(false, error);
      })));
}

/// The cell that adds one says nothing about whether there are groups.
void ZVGroupListViewController::reloadThumbData() {
  ZVBaseViewController::reloadThumbData();
  if (itemCount() == 1 && hasLoadFailed()) showEmptyView();
}

void ZVGroupListViewController::setGroups(const ZelvarGroupList& groups) {
  ListSection items(groups.begin(), groups.end());
  items.emplace_back(std::make_shared<platform::Model>());  // stands for the add cell
  setSectionArray({items});
}

std::shared_ptr<ZVCollectionViewFlowLayout> ZVGroupListViewController::makeLayout() const {
  return std::make_shared<ZVGroupLayout>();
}

ui::CellPtr ZVGroupListViewController::cellForItemAtIndexPath(ui::CollectionView&,
                                                              ui::IndexPath path) {
  return cellForItemAtIndexPath(path, itemAt(path).as<ZelvarGroup>() ? kGroupCell : kAddCell);
}

void ZVGroupListViewController::didSelectItemAtIndexPath(ui::CollectionView&, ui::IndexPath path) {
  if (const auto group = itemAt(path).as<ZelvarGroup>()) return didSelectedObject(group);
  ZVUIAlbumAddAction::executeInViewController(*this);
  reportTouch(31020);
}

void ZVGroupListViewController::didSelectedObject(const ZelvarGroupPtr& group) {
  navigationController()->push(std::make_shared<ZVGroupImageViewController>(group), true);
  reportTouch(31021);
}
