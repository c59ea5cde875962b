#include "app/features/sharedfolders/ZVChooseZelvarFileViewController.h"

#include "app/common/LogModules.h"
#include "app/common/items/CloudItems.h"
#include "app/common/items/ItemOrder.h"
#include "app/services/account/ZVUserManager.h"
#include "app/shared/filelist/TypeListViews.h"
#include "app/shared/screens/cells/ZVBaseListCollectionViewCell.h"
#include "app/shared/views/bars/ZVUploadToolBar.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/Steps.h"

using namespace sharedfolders;
using ChoosePage = ZVChooseZelvarFileViewController;

namespace {

constexpr double kToolBarHeight = 44;

/// Icon and name alone.
class ZVChooseDirListCell final : public ZVBaseListCollectionViewCell {
 public:
  void setCurrentCellItem(const ListItem& item) override {
    ZVBaseListCollectionViewCell::setCurrentCellItem(item);
    detailTextLabel()->setText({});
  }
};

}  // namespace

ChoosePage::ZVChooseZelvarFileViewController(ui::Weak<ZVShareDocChooseProtocol> shareDelegate,
                                             ZelvarDirPtr currentDir)
    : shareDelegate_(std::move(shareDelegate)),
      currentDir_(currentDir ? std::move(currentDir) : rootZelvarDir()) {
  selectedUseCheckButton = true;
  refreshType = kRefreshTop;
  if (currentDir_) setTitle(currentDir_->name());
}

// --- The view ---

void ChoosePage::viewDidLoad() {
  ZVBaseViewController::viewDidLoad();
  navigationItem()->setBackTitle("");
  navigationItem()->setRightItem(ui::BarItem::text(
      "关闭", weakly([this](ui::BarItem&) { navigationController()->leave(true); })));
  addToolBar();
  setEditing(true);
  startLoad(true);
}

void ChoosePage::addToolBar() {
  const QRectF frame(0, view()->height() - kToolBarHeight, view()->width(), kToolBarHeight);
  toolBar_ = view()->add(std::make_shared<ZVUploadToolBar>(frame));
  toolBar_->setResizing(ui::kFlexibleWidth | ui::kFlexibleTop);
  toolBar_->pathBgView()->setHidden(true);
  ZVUploadCountButton& submit = *toolBar_->beginUploadButton();
  submit.setFrame(toolBar_->bounds().adjusted(10, 7, -10, -7));
  submit.setResizing(ui::kFlexibleWidth);
  submit.setTitle("共享");
  submit.onTap(weakly([this](ui::Control&) { shareItemAction(); }));
  collectionView()->addToInset({0, 0, 0, kToolBarHeight});
}

void ChoosePage::setEditing(bool, bool animated, ui::Finished completion) {
  ZVBaseViewController::setEditing(true, animated, std::move(completion));
}

ListViewClass ChoosePage::cellClass() const {
  return ListViewClass::of<ZVChooseDirListCell>();
}

std::shared_ptr<ZVCollectionViewFlowLayout> ChoosePage::makeLayout() const {
  return std::make_shared<ZVTypeListLayout>();
}

ZVEmptyView::Ptr ChoosePage::makeEmptyView() {
  return ZVEmptyView::initWithEmptyImage(ui::Image::named("img_empty_list.png"),
                                         "切换到本地相册上传一点图片吧", {});
}

// --- Loading ---

void ChoosePage::beginLoadData(bool refresh) {
  if (!refresh) return;  // the first load brings all, so there is no next page
  ZVBaseViewController::beginLoadData(refresh);
  if (!currentDir_) return loadRoot();
  const auto answered = [this](const ZelvarDirList& dirs, const ZelvarFileList& files,
                               bool finished, ZelvarDataFrom, const platform::Error& error) {
    error ? endLoadData(false, error) : showListing(dirs, files, finished);
  };
  sdk().fetchDirFileList(currentDir_->dirkey(), platform::onMain(weakly(answered)));
}

/// The key of the root comes with the user's record.
void ChoosePage::loadRoot() {
  platform::logInfo(kModuleAccount, "refreshUserInfo");
  const auto answered = [this](const platform::Error& error) {
    currentDir_ = rootZelvarDir();
    currentDir_ ? startLoad(true) : endLoadData(false, error);
  };
  ZVUserManager::sharedInstance()->refreshUserInfoWithCompletion(weakly(answered));
}

void ChoosePage::showListing(const ZelvarDirList& dirs, const ZelvarFileList& files,
                             bool finished) {
  editSections([&](ListSections& sections) {
    sections.clear();
    if (!dirs.isEmpty()) sections.emplace_back(dirs.begin(), dirs.end());
    if (!files.isEmpty()) sections.emplace_back(files.begin(), files.end());
    for (ListSection& items : sections) sortItems(items, ItemOrder::newestFirst);
  });
  selectOnlyListed();
  finished ? endLoadData(false, {}) : reloadThumbData();
}

// --- The selection ---

void ChoosePage::didSelectItemAtIndexPath(ui::CollectionView&, ui::IndexPath path) {
  const auto dir = itemAt(path).as<ZelvarDir>();
  if (!dir) return thumbSelectItemWithIndexPath(path);
  ui::push<ChoosePage>(*this, shareDelegate_, dir);
  clearSelectItems();
}

void ChoosePage::clearSelectItems() {
  selectedSet().clear();
  thumbReloadSelectedStyleAnimated(false);
}

void ChoosePage::refreshSelectItems() {
  if (!toolBar_) return;
  const size_t count = selectedSet().size() + localItems().size();
  toolBar_->beginUploadButton()->setCountString(QString::number(count));
}

void ChoosePage::shareItemAction() {
  OwnItems items{.srcDirkey = currentDir_ ? currentDir_->dirkey() : QByteArray()};
  for (const ListItem& item : selectedSet().items()) {
    if (const auto dir = item.as<ZelvarDir>()) items.dirs << dir;
    if (const auto file = item.as<ZelvarFile>()) items.files << file;
  }
  if (const auto delegate = shareDelegate_.lock()) {
    delegate->shareWithFiles(items, localItems(), uploadQuality());
  }
}
