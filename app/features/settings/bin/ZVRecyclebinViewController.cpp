#include "app/features/settings/bin/ZVRecyclebinViewController.h"

#include <QSet>

#include "app/common/LogModules.h"
#include "app/common/NotificationNames.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/services/account/CloudSettingManager.h"
#include "app/services/account/reports/ZVStatisticsReportManager.h"
#include "app/shared/actions/ActionSupport.h"
#include "app/shared/screens/LoadingTitleView.h"
#include "app/shared/share/ZVDropDownAction.h"
#include "app/shared/views/bars/ZVToolBarItems.h"
#include "app/shared/views/messages/XKActivityIndicatorView.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/foundation/Log.h"
#include "platform/ui/pages/NavigationItem.h"
#include "platform/ui/pages/Question.h"
#include "platform/ui/view/Theme.h"
#include "sdk/cloud/model/ZelvarDir.h"
#include "sdk/cloud/model/ZelvarFile.h"

using platform::Error;
using BatchResult = ZVRecycleBinManager::BatchResult;

namespace {

constexpr int64_t kPageSize = 100;
constexpr int64_t kLargestPage = 1000;  // the service sends no more

/// "3个文件和文件夹"
QString countText(size_t dirs, size_t all) {
  const char* const kind = dirs == 0 ? "文件" : dirs == all ? "文件夹" : "文件和文件夹";
  return QString("%1个%2").arg(all).arg(kind);
}

BinOrder storedOrder() {
  return CloudSettingManager::sharedManager()->lastRecyclebinViewOrder() == 0
             ? BinOrder::deletionTime
             : BinOrder::expiryTime;
}

}  // namespace

ZVRecyclebinViewController::ZVRecyclebinViewController()
    : ZVBaseTypeViewController({.viewTypeKey = "RecyclebinLastTypeViewType", .viewOrderKey = {}}),
      viewOrder_(storedOrder()) {
  shouldUseSearchHeader = false;
  shouldUseLoadingTitleView = true;
  setHidesBottomBarWhenPushed(true);
  setTitle("回收站");
}

void ZVRecyclebinViewController::viewDidLoad() {
  ZVBaseTypeViewController::viewDidLoad();
  const auto toggleChooser = weakly([this](ui::Control&) { segmentedAction(); });
  loadingTitleView()->titleButton()->onTap(toggleChooser);
  loadingTitleView()->titleImageButton()->onTap(toggleChooser);
  const auto edit = defaultEditButtonItem();
  static_cast<ui::Control&>(*edit->customView()).onTap([](ui::Control&) { reportTouch(33014); });
  navigationItem()->setRightItem(edit);
  setChooser(nullptr);
}

// --- Loading ---

void ZVRecyclebinViewController::beginLoadData(bool refresh) {
  ZVBaseTypeViewController::beginLoadData(refresh);
  if (std::exchange(isRequestingList_, true) && !refresh) return;
  // Whoever reads further down keeps the place.
  request(refresh ? Load{.wanted = itemCount()}
                  : Load{.position = offset_, .wanted = itemCount() + 1});
}

void ZVRecyclebinViewController::request(const Load& load) {
  if (!titleLoadingView()->isAnimating()) titleLoadingView()->startAnimating();
  const auto answered = [=, this, request = ++request_](const ZelvarItemList& items, bool isLast,
                                                        const Error& error) {
    if (request != request_) return;
    error ? didFailToLoad(error) : didReceivePage(load, items, isLast || items.isEmpty());
  };
  const auto missing = static_cast<int64_t>(load.wanted) - load.position;
  ZVRecycleBinManager::requestRecycleListByOffSet(
      load.position, awaitsAll_ ? kLargestPage : std::clamp(missing, kPageSize, kLargestPage),
      viewOrder_ == BinOrder::expiryTime, weakly(answered));
}

void ZVRecyclebinViewController::didReceivePage(Load load, const ZelvarItemList& items,
                                                bool isLast) {
  platform::logDebug(kModuleView, QString("list did finish: count = %1").arg(items.size()));
  // Pages overlap once the bin has changed at the service.
  if (load.position != 0 && load.listed.isEmpty()) load.listed.addAll(itemArray());
  load.listed.addAll({items.begin(), items.end()});
  if (!isLast) load.position += items.size();
  if (!isLast && (awaitsAll_ || load.listed.size() < load.wanted)) return request(load);

  isRequestingList_ = false;
  offset_ = load.position;
  ListSections sections;
  if (!load.listed.isEmpty()) sections.push_back(load.listed.items());
  showSections(std::move(sections), {}, !isLast);
  endSelectingAll(true);
}

/// The rows stay.
void ZVRecyclebinViewController::didFailToLoad(const Error& error) {
  isRequestingList_ = false;
  endSelectingAll(false);
  endLoadData(hasMore(), error);
  hideRefreshView();
  tellFailure(error, QString("读取列表失败(%1)").arg(error.code));
}

// --- Select all ---

void ZVRecyclebinViewController::checkAllAction(ui::BarItem& sender) {
  if (!isEditing() || sender.isSelected() || !hasMore()) {
    return ZVBaseTypeViewController::checkAllAction(sender);
  }
  awaitsAll_ = true;
  loadingTip_.show();
  startLoad(false);
}

void ZVRecyclebinViewController::endSelectingAll(bool selects) {
  loadingTip_.hide();
  if (!std::exchange(awaitsAll_, false) || !selects) return;
  selectedSet().addAll(itemArray());
  thumbReloadSelectedStyleAnimated(true);
}

// --- The order ---

void ZVRecyclebinViewController::segmentedAction() {
  if (isEditing()) return;
  if (chooser_) {
    chooser_->clouseWithAnimted(true);
    return setChooser(nullptr);
  }
  const auto entry = [this](const char* text, BinOrder order) {
    return std::make_shared<ZVTCbject>(ZVTCbject{
        .text = text, .type = static_cast<int64_t>(order), .selected = order == viewOrder_});
  };
  setChooser(ZVTitleChouseView::showInViewController(
      *this, {{entry("按删除时间排序", BinOrder::deletionTime),
               entry("按过期时间排序", BinOrder::expiryTime)}}));
}

void ZVRecyclebinViewController::setChooser(std::shared_ptr<ZVTitleChouseView> chooser) {
  chooser_ = std::move(chooser);
  loadingTitleView()->titleImageButton()->setImage(
      ui::Image::named(chooser_ ? "dr_ic_index_up.png" : "dr_ic_index_down.png"));
  defaultEditButtonItem()->setEnabled(!chooser_ && (hasData() || isEditing()));
}

void ZVRecyclebinViewController::willDismissWithSelectedObject(ZVTitleChouseView&,
                                                               const ZVTCbjectPtr& entry) {
  setChooser(nullptr);
  if (!entry) return;
  const BinOrder order{entry->type};
  setViewOrder(order);
  reportTouch(order == BinOrder::deletionTime ? 33011 : 33012);
}

void ZVRecyclebinViewController::setViewOrder(BinOrder order) {
  if (std::exchange(viewOrder_, order) == order) return;
  CloudSettingManager::sharedManager()->setLastRecyclebinViewOrder(static_cast<int64_t>(order));
  startLoad(true);
}

// --- Restoring and deleting ---

void ZVRecyclebinViewController::didClickedDropDownButton(ZVBaseListCollectionViewCell& cell,
                                                          ui::Button&) {
  reportTouch(33013);
  const ZelvarItemPtr item = cell.currentCellItem().as<ZelvarItem>();
  const auto ask = [&](Action action) { return weakly([=, this] { confirm(action, {item}); }); };
  ZVDropDownAction::actionWithBlockDict({{ZVDropDownAction::kDelete, ask(Action::erase)},
                                         {ZVDropDownAction::kRestore, ask(Action::restore)}})
      .setDisableShare(true)
      .showActionFromController(this, item);
}

/// The sheet acts on the items that it names, whatever happens to the selection meanwhile.
void ZVRecyclebinViewController::confirm(Action action, const ZelvarItemList& items) {
  if (items.isEmpty()) return;
  const bool erases = action == Action::erase;
  const QString words = countText(actions::itemsOf<ZelvarDir>(items).size(), items.size());
  ui::Question{.title = erases ? "删除后无法再找回文件" : QString(),
               .button = QString(erases ? "永久删除%1" : "还原%1到根目录").arg(words),
               .form = erases ? ui::Question::warning : ui::Question::sheet}
      .ask(weakly([=, this] { perform(action, items); }), this);
}

void ZVRecyclebinViewController::perform(Action action, const ZelvarItemList& items) {
  const auto finish =
      weakly([this, action](const BatchResult& result) { didFinish(action, result); });
  const auto dirs = actions::itemsOf<ZelvarDir>(items);
  const auto files = actions::itemsOf<ZelvarFile>(items);
  if (action == Action::erase) {
    ZVRecycleBinManager::deleteDirFileWithDirs(dirs, files, finish);
  } else {
    ZVRecycleBinManager::dirFileBatchRestoreWithDirs(dirs, files, finish);
  }
  if (isEditing()) setEditing(false, true);
}

void ZVRecyclebinViewController::didFinish(Action action, const BatchResult& result) {
  if (const Error& error = result.error) {
    const QString fallback = action == Action::erase ? "删除失败(%1)%2" : "还原失败(%1)%2";
    ZVMessageTip::tip(cloudErrorDesc(error, fallback.arg(error.code).arg(error.text)));
  } else if (action == Action::restore) {
    ZVMessageTip::tip(result.goneCount == 0
                          ? "已经还原到根目录下"
                          : QString("%1个项目已不在回收站中").arg(result.goneCount));
  }
  const ItemSet gone = listedItems(result);
  selectedSet().removeAll(gone.items());
  deleteItemInSet(gone, true);
}

ItemSet ZVRecyclebinViewController::listedItems(const BatchResult& result) const {
  const QSet<QByteArray> dirkeys(result.dirkeys.begin(), result.dirkeys.end());
  const QSet<QString> fileIds(result.fileIds.begin(), result.fileIds.end());
  ItemSet found;
  for (const ListItem& item : itemArray()) {
    const auto dir = item.as<ZelvarDir>();
    if (dir ? dirkeys.contains(dir->dirkey()) : fileIds.contains(item.as<ZelvarFile>()->fid())) {
      found.add(item);
    }
  }
  return found;
}

// --- Edit mode ---

void ZVRecyclebinViewController::makeToolBarItems() {
  if (!bottomToolBarItems().empty()) return;
  const auto item = [this](const char* title, Action action, int64_t statCode) {
    return ui::BarItem::text(title, weakly([=, this](ui::BarItem&) {
                               reportTouch(statCode);
                               confirm(action, selectedItems());
                             }));
  };
  deleteItem = item("永久删除", Action::erase, 33015);
  deleteItem->setTintColor(ui::Theme::destructive);
  restoreItem_ = item("还原", Action::restore, 33016);
  setBottomToolBarItems({deleteItem, flexibleSpaceBarButtonItem(), restoreItem_});
}

void ZVRecyclebinViewController::checkToolBarEnabled() {
  for (const auto& item : {deleteItem, restoreItem_}) {
    if (item) item->setEnabled(!selectedSet().isEmpty());
  }
}

void ZVRecyclebinViewController::setupEditNavigationItem() {
  if (const auto chooser = chooser_) chooser->clouseWithAnimted(false);
  setChooser(nullptr);
  loadingTitleView()->titleImageButton()->setHidden(true);
}

void ZVRecyclebinViewController::setupNormalNavigationItem() {
  endSelectingAll(false);
  navigationItem()->setLeftItem(usualLeftItem());
  loadingTitleView()->titleImageButton()->setHidden(false);
}

// --- The list ---

ListViewClass ZVRecyclebinViewController::listCellClass() const {
  return ListViewClass::of<ZVRecycleBinCollectionViewCell>();
}

ui::CellPtr ZVRecyclebinViewController::cellForItemAtIndexPath(ui::CollectionView& list,
                                                               ui::IndexPath path) {
  const ui::CellPtr cell = ZVBaseTypeViewController::cellForItemAtIndexPath(list, path);
  if (auto* row = dynamic_cast<ZVRecycleBinCollectionViewCell*>(cell.get())) {
    row->showTime(viewOrder_);
  }
  return cell;
}

/// What lies in the bin has no preview.
void ZVRecyclebinViewController::didSelectItemAtIndexPath(ui::CollectionView&, ui::IndexPath path) {
  thumbSelectItemWithIndexPath(path);
}

QString ZVRecyclebinViewController::footerViewText() const {
  if (!hasData()) return {};
  const ListSection& items = sectionArray().front();
  const auto isDir = [](const ListItem& item) {
    return dynamic_cast<const ZelvarDir*>(item.model());
  };
  return countText(std::ranges::count_if(items, isDir), items.size());
}

ZVEmptyView::Ptr ZVRecyclebinViewController::makeEmptyView() {
  if (isRequestingList_ || hasMore()) return nullptr;
  return ZVEmptyView::initWithEmptyImage(ui::Image::named("img_empty_trash"), "回收站为空",
                                         "删除的文件会在这里保留一段时间");
}
