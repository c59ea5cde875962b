#include "app/shared/actions/UploadChooseDirectoryViewController.h"

#include <algorithm>

#include "app/common/LogModules.h"
#include "app/common/device/CloudDeviceManager.h"
#include "app/common/device/CloudNetworkUtils.h"
#include "app/common/items/CloudItems.h"
#include "app/common/items/ItemOrder.h"
#include "app/services/account/ZVUserManager.h"
#include "app/shared/actions/UploadChooseDirectoryCells.h"
#include "app/shared/actions/ZVUIAddFolderAction.h"
#include "app/shared/views/Colors.h"
#include "app/shared/views/bars/ZVCustomNavigationBar.h"
#include "app/shared/views/bars/ZVUploadCountButton.h"
#include "app/shared/views/drawing/ImageResize.h"
#include "app/shared/views/messages/ZVEmptyView.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "base/Process.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/view/Fonts.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarFile.h"

using Chooser = UploadChooseDirectoryViewController;

namespace {

constexpr double kRowHeight = 55;
constexpr double kBarHeight = 56;
constexpr double kMargin = 10;
constexpr double kFooterHeight = 40;
constexpr QSizeF kButtonSize(120, 36);

/// In the order of the Files tab.
template <class Items>
ZelvarItemList sorted(const Items& items) {
  ListSection section(items.begin(), items.end());
  sortItems(section, ItemOrder::newestFirst);
  ZelvarItemList list;
  for (const ListItem& item : section) list << item.as<ZelvarItem>();
  return list;
}

}  // namespace

std::vector<ui::PagePtr> Chooser::stackViewControllers(const ZelvarDirPtr& dir,
                                                       const Options& options) {
  ZelvarDirList chain;
  if (dir) {
    chain = base::shared<ZelvarSDK>()->getDirFullParent(dir->dirkey());
    const ZelvarDirPtr root = rootZelvarDir();
    if (root && (chain.isEmpty() || !chain.first()->isEqual(*root))) chain.prepend(root);
  }
  if (chain.isEmpty()) chain << nullptr;
  std::vector<ui::PagePtr> pages;
  for (const ZelvarDirPtr& level : chain)
    pages.push_back(std::make_shared<Chooser>(options, level));
  return pages;
}

std::shared_ptr<ui::NavigationController> Chooser::inNavigation(const Options& options,
                                                                const ZelvarDirPtr& dir) {
  const auto navigation = std::make_shared<ui::NavigationController>(
      nullptr, std::make_shared<ZVCustomNavigationBar>());
  navigation->setPages(stackViewControllers(dir, options), false);
  return navigation;
}

Chooser::UploadChooseDirectoryViewController(Options options, ZelvarDirPtr dir)
    : options_(std::move(options)),
      currentDir_(std::move(dir)),
      confirmButton_(std::make_shared<ZVUploadCountButton>()) {
  setTitle(currentDir_ ? currentDir_->name() : "Zelvar");
  navigationItem()->setBackTitle("");
  setConfirmTitle(options_.confirmTitle);
  setConfirmButtonBadge(options_.confirmButtonBadge);
}

void Chooser::setConfirmTitle(const QString& title) {
  options_.confirmTitle = title;
  confirmButton_->setTitle(title);
}

void Chooser::setConfirmButtonBadge(uint64_t count) {
  options_.confirmButtonBadge = count;
  confirmButton_->setCountString(QString::number(count));
}

void Chooser::setConfirmButtonUserEnabled(bool enabled) {
  confirmButton_->setEnabled(enabled);
}

// --- The view ---

void Chooser::viewDidLoad() {
  view()->setBackgroundColor(Qt::white);
  tableView_ = view()->add(std::make_shared<ui::TableView>(
      ui::TableStyle::plain, view()->bounds().adjusted(0, 0, 0, -kBarHeight)));
  tableView_->setResizing(ui::kFills);
  tableView_->setRowHeight(kRowHeight);
  tableView_->registerCell<UploadChooseDirectoryDirTableViewCell>("dir");
  tableView_->registerCell<UploadChooseDirectoryFileTableViewCell>("file");
  tableView_->setDataSource(this);
  tableView_->setDelegate(this);
  setupNavigationBar();
  setupBottomBar();
  observer_.observe(kCloudNetworkStatusChange, [this](const auto&) {
    if (!CloudNetworkUtils::isNetworkEnable()) return;
    ZVMessageTip::hide(true);
    if (fileObjects_.isEmpty()) beginLoadData();
  });
  beginLoadData();
}

void Chooser::setupNavigationBar() {
  if (!options_.hideCancelButton) {
    navigationItem()->setRightItem(
        ui::BarItem::text("取消", weakly([this](ui::BarItem&) { cancelAction(); })));
  }
  ui::NavigationController* const navigation = navigationController();
  auto* const bar = navigation ? dynamic_cast<ZVCustomNavigationBar*>(&navigation->bar()) : nullptr;
  if (!bar || bar->promptLabel()) return;
  const auto prompt = std::make_shared<ui::Label>("选择目标文件夹", ui::systemFont(14), Qt::white);
  prompt->setAlignment(Qt::AlignHCenter);
  prompt->setAlpha(0.6);
  bar->setPromptLabel(prompt);
  ui::BarLook look = bar->look();
  look.titleFont = ui::systemFont(18);
  bar->setLook(look);
}

void Chooser::setupBottomBar() {
  const auto stretchable = [](const char* name) {
    return autoResizableImage(ui::Image::named(name));
  };
  const auto bar = view()->add(std::make_shared<ui::ImageView>(stretchable("tab_bg.png")));
  bar->setFrame(QRectF(0, view()->height() - kBarHeight, view()->width(), kBarHeight));
  bar->setResizing(ui::kFlexibleWidth | ui::kFlexibleTop);
  bar->setTakesTouches(true);
  const double top = (kBarHeight - kButtonSize.height()) / 2;

  const auto addFolder = bar->add(std::make_shared<ui::Button>(
      QString("新建文件夹"), weakly([this](ui::Control&) { addFolderAction(); })));
  addFolder->setTitleColor(colors::link);
  addFolder->setFont(ui::systemFont(16));
  addFolder->setFrame({QPointF(0, top), kButtonSize});

  bar->add(confirmButton_);
  confirmButton_->setTitleColor(Qt::white);
  confirmButton_->setFont(ui::systemFont(16));
  confirmButton_->setBackgroundImage(stretchable("btn_blue"));
  confirmButton_->setBackgroundImage(stretchable("btn_blue_pressed"), ui::ButtonState::highlighted);
  confirmButton_->setBackgroundImage(stretchable("btn_blue_disable"), ui::ButtonState::disabled);
  confirmButton_->setFrame(
      {QPointF(bar->width() - kMargin - kButtonSize.width(), top), kButtonSize});
  confirmButton_->setResizing(ui::kFlexibleLeft);
  confirmButton_->onTap(weakly([this](ui::Control&) { confirmAction(); }));
}

void Chooser::viewDidLayoutSubviews() {
  updateFooter();
}

void Chooser::updateFooter() {
  const QRectF room = tableView_->bounds().marginsRemoved(tableView_->inset());
  const QSizeF size(room.width(), fileObjects_.isEmpty() ? room.height() : kFooterHeight);
  if (tableView_->footerView() && tableView_->footerView()->size() == size) return;
  const ui::ViewPtr footer =
      fileObjects_.isEmpty()
          ? ZVEmptyView::initWithEmptyText("将文件保存到这里", ui::Image::named("img_logo.png"))
          : std::make_shared<ui::View>();
  footer->setFrame({QPointF(), size});
  tableView_->setFooterView(footer);
}

// --- The list ---

void Chooser::beginLoadData() {
  const auto takeRoot = [this] {
    currentDir_ = rootZelvarDir();
    if (!currentDir_) return false;
    currentDir_ = copyOf(*currentDir_);
    currentDir_->setName(" Zelvar");
    return true;
  };
  if (currentDir_ || takeRoot()) return fetchList();
  platform::logInfo(kModuleAccount, "refreshUserInfo");
  ZVUserManager::sharedInstance()->refreshUserInfoWithCompletion(
      weakly([this, takeRoot](const platform::Error& error) {
        if (!error && takeRoot()) fetchList();
      }));
}

void Chooser::fetchList() {
  const auto answered = [this](const ZelvarDirList& dirs, const ZelvarFileList& files, bool,
                               ZelvarDataFrom, const platform::Error& error) {
    if (!error) showList(dirs, files);
  };
  base::shared<ZelvarSDK>()->fetchDirFileList(currentDir_->dirkey(),
                                              platform::onMain(weakly(answered)));
}

void Chooser::showList(const ZelvarDirList& dirs, const ZelvarFileList& files) {
  std::unordered_multimap<size_t, ZelvarItemPtr> filtered;
  for (const ZelvarItemPtr& item : options_.filterDirsOrFiles) filtered.emplace(item->hash(), item);
  fileObjects_ = sorted(dirs);
  if (shouldShowFiles_) fileObjects_ << sorted(files);
  fileObjects_.removeIf([&](const ZelvarItemPtr& item) {
    const auto [first, last] = filtered.equal_range(item->hash());
    return std::any_of(first, last,
                       [&](const auto& entry) { return entry.second->isEqual(*item); });
  });
  tableView_->reload();
  updateFooter();
}

int Chooser::numberOfRowsInSection(ui::TableView&, int) {
  return static_cast<int>(fileObjects_.size());
}

ui::CellPtr Chooser::cellForRowAtIndexPath(ui::TableView& table, ui::IndexPath path) {
  const ZelvarItem& item = *fileObjects_.at(path.item);
  auto cell = table.dequeue<UploadChooseDirectoryBaseTableViewCell>(item.isDir() ? "dir" : "file");
  cell->setCurrentCellItem(item);
  return cell;
}

void Chooser::didSelectRowAtIndexPath(ui::TableView& table, ui::IndexPath path) {
  table.deselect(true);
  if (const auto dir = std::dynamic_pointer_cast<ZelvarDir>(fileObjects_.value(path.item)))
    open(dir);
}

// --- Actions ---

void Chooser::open(const ZelvarDirPtr& dir) {
  ui::NavigationController* const navigation = navigationController();
  if (navigation && navigation->topPage() == this) {
    navigation->push(std::make_shared<Chooser>(options_, dir), true);
  }
}

/// The page that asked may have been left while this one was opening.
void Chooser::cancelAction() {
  const auto delegate = options_.delegate.lock();
  delegate ? delegate->didCancel(*this) : dismiss(true);
}

void Chooser::confirmAction() {
  if (options_.confirmTitle == "成功") return dismiss(true);
  const auto delegate = options_.delegate.lock();
  if (delegate && currentDir_) delegate->didConfirmChoose(*this, currentDir_);
}

void Chooser::addFolderAction() {
  if (const auto delegate = options_.delegate.lock()) delegate->addFolderDidSelect(*this);
  if (!currentDir_) return;
  ZVUIAddFolderAction::createDir(
      currentDir_->dirkey(), *this,
      weakly([this](const ZelvarDirPtr& dir, const platform::Error& error) {
        if (error) return;
        fetchList();
        open(dir);
      }));
}
