#include "app/features/files/directory/ZVDirectoryViewController.h"

#include "app/common/LogModules.h"
#include "app/common/device/CloudNetworkUtils.h"
#include "app/common/items/CloudItems.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/features/files/directory/OtherAccountHint.h"
#include "app/features/files/directory/ZVDirListCell.h"
#include "app/services/account/ZVUserManager.h"
#include "app/shared/picker/ZVUploadActionViewController.h"
#include "app/shared/screens/cells/ZVBaseDirGridCollectionCell.h"
#include "app/shared/share/ZVDropDownAction.h"
#include "app/shared/views/bars/ZVToolBarItems.h"
#include "base/Process.h"
#include "platform/foundation/Log.h"
#include "platform/ui/pages/NavigationController.h"
#include "sdk/cloud/facade/ZelvarSDK.h"

namespace {

constexpr int64_t kDirTypeSortedZToA = 2;
constexpr double kDirTileHeight = 59;
const std::string kDirTile = "t_dir";
const std::string kDirRow = "l_dir";

}  // namespace

ZVDirectoryViewController::ZVDirectoryViewController(ZelvarDirPtr dir)
    : ZVDirectoryViewController(std::move(dir), {.emptyImage = "img_empty_list.png",
                                                 .emptyText = "点击右上角加号添加文件",
                                                 .tapCode = 31007,
                                                 .menuCode = 31008}) {}

ZVDirectoryViewController::ZVDirectoryViewController(ZelvarDirPtr dir, BrowserListTraits traits)
    : BrowserListViewController(std::move(traits)), currentDir_(std::move(dir)) {
  if (!currentDir_) return;
  shouldUseLoadingTitleView = true;
  setAToZSortDisabled(hasFixedOrder());
  setTitle(currentDir_->name());
  navigationItem()->setBackTitle("");  // also when it is covered before its view is loaded
}

void ZVDirectoryViewController::push(const ZelvarDirPtr& dir, ui::ViewController& from) {
  if (ui::NavigationController* const stack = from.navigationController()) {
    stack->push(std::make_shared<ZVDirectoryViewController>(dir), true);
  }
}

void ZVDirectoryViewController::viewDidLoad() {
  BrowserListViewController::viewDidLoad();
  collectionView()->registerCell(kDirTile, ListViewClass::of<ZVBaseDirGridCollectionCell>().make);
  collectionView()->registerCell(kDirRow, ListViewClass::of<ZVDirListCell>().make);
  if (!loadingTitleView()) return;
  titleMenu_.attach(*loadingTitleView(), weakly([this](ui::Control&) {
    titleMenu_.toggle(*this, *this, !hasFixedOrder());
  }));
  updateRightItems();
}

CloudLists ZVDirectoryViewController::shownLists() const {
  if (!currentDir_) return {};
  return {.folders = {currentDir_->dirkey().toStdString()}};
}

void ZVDirectoryViewController::viewWillDisappear(bool animated) {
  BrowserListViewController::viewWillDisappear(animated);
  hideRefreshView();
  titleMenu_.close(false);
  // Edit mode hides the tab bar, which the page below needs.
  if (isEditing() && (isMovingFromParent() || isBeingDismissed())) setEditing(false);
}

// --- Loading ---

void ZVDirectoryViewController::beginLoadData(bool refresh) {
  if (!refresh) return;  // the first load brings all, so there is no next page
  BrowserListViewController::beginLoadData(refresh);
  if (!currentDir_) return loadRoot();
  load([key = currentDir_->dirkey()](const ListLoader::Reply& reply) {
    base::shared<ZelvarSDK>()->fetchDirFileList(
        key, [reply](ZelvarDirList dirs, ZelvarFileList files, bool finished, ZelvarDataFrom,
                     platform::Error error) {
          reply({.finished = finished, .error = error},
                [=] { return ListLoader::sectionsOf(dirs, files); });
        });
  });
}

void ZVDirectoryViewController::loadRoot() {
  const auto retry = [this](const platform::Error& error) {
    currentDir_ = rootZelvarDir();
    // A spinner that is left turning would make the list ignore a pull.
    currentDir_ ? startLoad(true) : endLoadData(false, error);
  };
  if (rootZelvarDir()) return retry({});
  platform::logInfo(kModuleAccount, "refreshUserInfo");
  ZVUserManager::sharedInstance()->refreshUserInfoWithCompletion(weakly(retry));
}

void ZVDirectoryViewController::didLoad(ListLoader::Content& content,
                                        const ListLoader::Status& status) {
  if (!status.error && content.sections.empty() && !std::exchange(didRetry4EmptyRequest_, true)) {
    platform::logError(kModuleNone, "刷目录页出现数据为空的情况");
    return startLoad(true);
  }
  const bool isGone = ZelvarErrorMessage::isGone(status.error);
  if (isGone) showInterimSections({});  // also in place of what is still being sorted
  BrowserListViewController::didLoad(content, status);
  if (isGone) return actions::showFailure(status.error, {});
  // What is shown may be no more than other lists have brought of a folder that was never read.
  if (status.error && hasData() && CloudNetworkUtils::isNetworkEnable()) {
    tellFailure(status.error, "拉取列表失败!");
  }
}

bool ZVDirectoryViewController::hasFixedOrder() const {
  return currentDir_ && currentDir_->type() == kDirTypeSortedZToA;
}

ItemOrder ZVDirectoryViewController::lastViewOrder() const {
  return hasFixedOrder() ? ItemOrder::nameZToA : BrowserListViewController::lastViewOrder();
}

// --- The list ---

size_t ZVDirectoryViewController::numberOfDir() const {
  return isFolderSection(topEmptySectionCount) ? sectionArray()[topEmptySectionCount].size() : 0;
}

bool ZVDirectoryViewController::isFolderSection(int section) const {
  return section == topEmptySectionCount && itemAt({section, 0}).as<ZelvarDir>();
}

ui::CellPtr ZVDirectoryViewController::cellForItemAtIndexPath(ui::CollectionView& list,
                                                              ui::IndexPath path) {
  if (!isFolderSection(path.section)) {
    return BrowserListViewController::cellForItemAtIndexPath(list, path);
  }
  if (viewType() == ListViewType::thumbnails) return cellForItemAtIndexPath(path, kDirTile);
  const auto row = std::static_pointer_cast<ZVDirListCell>(cellForItemAtIndexPath(path, kDirRow));
  setUpRow(*row);
  return row;
}

/// Folders lie two in a row in the grid.
std::optional<QSizeF> ZVDirectoryViewController::sizeForItemAtIndexPath(ui::CollectionView& list,
                                                                        ui::IndexPath path) {
  if (viewType() != ListViewType::thumbnails || !isFolderSection(path.section)) return {};
  const ZVCollectionViewFlowLayout& grid = *currentLayout();
  const double gaps = grid.sectionInset().left() + grid.sectionInset().right() + grid.itemSpacing();
  return QSizeF((list.width() - gaps) / 2, kDirTileHeight);
}

QString ZVDirectoryViewController::footerViewText() const {
  const size_t dirs = numberOfDir();
  const size_t files = itemCount() - dirs;
  QStringList counts;
  if (dirs > 0) counts << QString("%1个文件夹").arg(dirs);
  if (files > 0) counts << QString("%1个文件").arg(files);
  return counts.join("，");
}

ZVEmptyView::Ptr ZVDirectoryViewController::makeEmptyView() {
  const ZVEmptyView::Ptr view = BrowserListViewController::makeEmptyView();
  files::addOtherAccountHint(view);
  return view;
}

void ZVDirectoryViewController::didSelectItemAtIndexPath(ui::CollectionView& list,
                                                         ui::IndexPath path) {
  BrowserListViewController::didSelectItemAtIndexPath(list, path);
  const auto dir = itemAt(path).as<ZelvarDir>();
  if (dir && !isEditing()) push(dir, *this);
}

// --- The navigation bar ---

void ZVDirectoryViewController::willDismissWithSelectedObject(ZVTitleChouseView&,
                                                              const ZVTCbjectPtr& entry) {
  titleMenu_.apply(entry, *this);
}

void ZVDirectoryViewController::setEditing(bool editing, bool animated, ui::Finished completion) {
  BrowserListViewController::setEditing(editing, animated, std::move(completion));
  if (!loadingTitleView()) return;
  titleMenu_.close(false);
  loadingTitleView()->titleButton()->setTakesTouches(!editing);
  loadingTitleView()->titleImageButton()->setHidden(editing);
  updateRightItems();
}

void ZVDirectoryViewController::updateRightItems() {
  ui::BarItems items{defaultEditButtonItem()};
  if (!isEditing() && offersAdding()) {
    items.push_back(uploadBarButtonItemWithTaget(weakly([this](ui::BarItem& plus) {
      titleMenu_.close(false);
      showAddSheet(plus, *this, currentDir_);
    })));
  }
  navigationItem()->setRightItems(items);
}

void ZVDirectoryViewController::showAddSheet(ui::BarItem& plus, ui::ViewController& page,
                                             const ZelvarDirPtr& dir) {
  const auto opens = page.weakly([&page](const ZelvarDirPtr& made, const platform::Error& error) {
    if (!error && made && page.isVisible()) push(made, page);
  });
  ZVUploadActionViewController::showFromView(*plus.view(), opens)->setCurrentDir(dir);
}

// --- Actions ---

ZVDirectoryViewController::DropDownBlocks
ZVDirectoryViewController::actionBlocksForDropDownWithCell(ZVBaseListCollectionViewCell& cell) {
  DropDownBlocks blocks = BrowserListViewController::actionBlocksForDropDownWithCell(cell);
  blocks.erase(ZVDropDownAction::kJumpToDir);
  return blocks;
}
