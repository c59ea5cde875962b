#include "app/shared/picker/ZVUploadActionViewController.h"

#include <numbers>

#include "app/common/NotificationNames.h"
#include "app/common/items/CloudItems.h"
#include "app/common/text/CloudStorageNum.h"
#include "app/routes/Folder.h"
#include "app/routes/Link.h"
#include "app/routes/Routes.h"
#include "app/services/account/CloudSettingManager.h"
#include "app/services/account/ZVServiceManager.h"
#include "app/services/account/ZVUserManager.h"
#include "app/services/account/reports/ZVStatisticsReportManager.h"
#include "app/services/backup/filter/ZVPhotoFilterManager.h"
#include "app/services/local/ZVAlbumsManager.h"
#include "app/shared/picker/ZVAlbumsPickerViewController.h"
#include "app/shared/picker/ZVImagePickerViewController.h"
#include "app/shared/picker/ZVUploadActionCell.h"
#include "app/shared/views/Colors.h"
#include "app/shared/views/bars/ZVToolBarItems.h"
#include "app/shared/views/drawing/ViewLines.h"
#include "base/Process.h"
#include "platform/ui/controls/Button.h"
#include "platform/ui/lists/FlowLayout.h"
#include "platform/ui/motion/KeyAnimations.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/TabBarController.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Screen.h"
#include "platform/ui/view/Window.h"
#include "sdk/cloud/model/ZelvarUserConfig.h"

using Sheet = ZVUploadActionViewController;

namespace {

constexpr char kActionCell[] = "__ZVUploadActionCell__";
constexpr double kTop = 64;
constexpr double kTipsHeight = 40;
constexpr double kCollectionHeight = 217;
constexpr double kContentViewHeight = kTipsHeight + kCollectionHeight;
constexpr double kItemHeight = 91;
constexpr double kCloseSide = 28;
constexpr double kSeconds = 0.28;
constexpr double kClosedTurn = 3 * std::numbers::pi / 4;

struct Shown {
  std::shared_ptr<Sheet> sheet;
};

}  // namespace

struct Sheet::ZVUploadActionItem {
  const char* title;
  const char* iconName;
  int64_t touchCode;
  void (Sheet::*action)();

  bool isPhotos() const { return action == &Sheet::addPhotos; }
};

const Sheet::ZVUploadActionItem Sheet::kActionItems[] = {
    {"图片", "ic_add_photo", 34002, &Sheet::addPhotos},
    {"视频", "ic_add_video", 34003, &Sheet::addVideos},
    {"笔记", "ic_add_note", 34006, &Sheet::addNote},
    {"文件夹", "ic_add_addfolder", 34007, &Sheet::addFolder},
};

// --- Showing and closing ---

std::shared_ptr<Sheet> Sheet::showFromView(ui::View& anchor, Completion completion) {
  std::shared_ptr<Sheet>& sheet = base::shared<Shown>()->sheet;
  if (!sheet) sheet = std::make_shared<Sheet>();
  sheet->completionBlock_ = std::move(completion);
  sheet->refView_ = &anchor;
  const ui::ViewPtr& view = sheet->view();
  const QPointF corner = anchor.convert(anchor.bounds().topRight(), nullptr);
  sheet->closeButton_->setFrame({corner.x() - kCloseSide, corner.y(), kCloseSide, kCloseSide});
  anchor.window()->add(view);
  return sheet;
}

std::shared_ptr<ui::BarItem> Sheet::plusItemOf(ui::ViewController& tab) {
  const auto made = tab.weakly([&tab](const ZelvarDirPtr& dir, const platform::Error& error) {
    if (error || !dir) return;
    routes::open(tab,
                 route::Folder{.dirkey = dir->dirkey(), .name = dir->name(), .inFilesTab = true});
  });
  return uploadBarButtonItemWithTaget(
      [made](ui::BarItem& plus) { showFromView(*plus.view(), made); });
}

void Sheet::viewDidLoad() {
  reportTouch(34001);
  newPhotoCount_ =
      ZVPhotoFilterManager::sharedInstance()->countOfUnbackupAssetInfoSinceLastViewTime();
  view()->setFrame(ui::Screen::main().bounds());
  view()->setResizing(ui::kFills);
  view()->setBackgroundColor(Qt::transparent);
  const auto close = weakly([this](const auto&) { dismissPopup(); });

  const auto background = view()->add(std::make_shared<ui::Control>());
  background->setFrame(view()->bounds());
  background->setResizing(ui::kFills);
  background->setBackgroundColor(Qt::black);
  background->setAlpha(0);
  background->onTap(close);
  backgroundView_ = background;

  setupContentView();

  const auto button = std::make_shared<ui::Button>(ui::Image::named("upload_ic_close.png"), close);
  button->setHitInsets({-40, -30, -30, 0});
  closeButton_ = view()->add(button);

  for (const QString& name : {kZVWillOpenUrlPage, kZVNotificationDoorClosed}) {
    observer_.observe(name, close);
  }
  refreshAllowance();
}

void Sheet::setupContentView() {
  const double width = view()->width();
  const auto contentView =
      view()->add(std::make_shared<ui::View>(QRectF(0, kTop, width, kContentViewHeight)));
  contentView->setClips(true);
  panel_ = contentView->add(std::make_shared<ui::View>(contentView->bounds()));
  panel_->setTransform(QTransform::fromTranslate(0, -kContentViewHeight));

  tipsLabel_ =
      panel_->add(std::make_shared<ui::Label>("选择要添加的内容", ui::systemFont(14), Qt::black));
  tipsLabel_->setFrame({0, 0, width, kTipsHeight});
  tipsLabel_->setAlignment(Qt::AlignHCenter);
  tipsLabel_->setBackgroundColor({248, 248, 248});
  addBottomLineWithColor(*tipsLabel_, colors::hairline);

  const auto layout = std::make_shared<ui::FlowLayout>();
  layout->setItemSize({std::floor(width / 3), kItemHeight});
  layout->setItemSpacing(0);
  layout->setLineSpacing(0);
  const auto grid = panel_->add(std::make_shared<ui::CollectionView>(
      layout, QRectF(0, kTipsHeight, width, kCollectionHeight)));
  grid->setBackgroundColor(Qt::white);
  grid->registerCell(kActionCell, [] { return std::make_shared<ZVUploadActionCell>(); });
  grid->setDataSource(this);
  grid->setDelegate(this);
}

void Sheet::viewDidAppear(bool) {
  if (isClosing_) return;
  if (const auto anchor = refView_.lock()) anchor->setAlpha(0);
  animateOpen(true);
}

void Sheet::dismissWithCompletion(std::function<void()> completion) {
  if (std::exchange(isClosing_, true)) return;
  observer_.removeAll();
  animateOpen(false, [self = ui::strong(this), completion = std::move(completion)](bool) {
    if (completion) completion();
    self->view()->removeFromParent();
    base::shared<Shown>()->sheet = nullptr;
  });
}

void Sheet::animateOpen(bool isOpen, ui::Finished finished) {
  auto turn = ui::KeyAnimation::fromTo(ui::KeyAnimation::What::rotation, isOpen ? kClosedTurn : 0,
                                       isOpen ? 0 : kClosedTurn, kSeconds);
  turn.curve = ui::kEaseOut;
  turn.staysAtEnd = true;
  ui::play(*closeButton_, "transform", std::move(turn));
  const auto changes = [&] {
    backgroundView_->setAlpha(isOpen ? 0.3 : 0);
    panel_->setTransform(QTransform::fromTranslate(0, isOpen ? 0 : -kContentViewHeight));
    if (const auto anchor = refView_.lock(); anchor && !isOpen) anchor->setAlpha(1);
  };
  ui::animate(kSeconds, changes, std::move(finished));
}

// --- The allowance ---

void Sheet::refreshAllowance() {
  const auto& settings = CloudSettingManager::sharedManager();
  const auto maximum = settings->maxUploadFlowSizePreDay();
  const auto uploaded = settings->uploadedFlowSizeToday();
  if (maximum && uploaded) updateMaxFlow(*maximum, *uploaded);
  ZVUserManager::sharedInstance()->refreshUserConfigFrom(
      ZVUserManager::kUploadFlowPart, weakly([this](const ZelvarUserConfigPtr& config, bool ok) {
        if (ok) updateMaxFlow(config->maxUploadFlowSizePreDay(), config->uploadedFlowSizeToday());
      }));
}

void Sheet::updateMaxFlow(int64_t maximum, int64_t uploaded) {
  if (maximum < 0 || uploaded < 0) {
    tipsLabel_->setTextColor({0, 164, 255});
    return tipsLabel_->setText("今日可无限量上传");
  }
  const CloudStorageNum remaining(static_cast<uint64_t>(std::max<int64_t>(maximum - uploaded, 0)),
                                  0);
  tipsLabel_->setTextColor(Qt::black);
  tipsLabel_->setText("今日还可上传" + remaining.kmgStringForNumber(0, true));
}

// --- The items ---

int Sheet::numberOfItemsInSection(ui::CollectionView&, int) {
  return std::size(kActionItems);
}

ui::CellPtr Sheet::cellForItemAtIndexPath(ui::CollectionView& grid, ui::IndexPath path) {
  const ZVUploadActionItem& item = kActionItems[path.item];
  const auto cell = grid.dequeue<ZVUploadActionCell>(kActionCell);
  cell->imageView()->setImage(ui::Image::named(item.iconName));
  cell->textLabel()->setText(item.title);
  cell->setNItemNumber(item.isPhotos() ? newPhotoCount_ : 0);
  return cell;
}

void Sheet::didSelectItemAtIndexPath(ui::CollectionView&, ui::IndexPath path) {
  if (isClosing_) return;
  const ZVUploadActionItem& item = kActionItems[path.item];
  reportTouch(item.touchCode);
  if (item.isPhotos())
    ZVPhotoFilterManager::sharedInstance()->updateLastViewTimeOfUnbackupAssetInfo();
  dismissPopup();
  // At once: nobody would take what is typed while the sheet closes.
  (this->*item.action)();
}

ZelvarDirPtr Sheet::currentDir() const {
  return currentDir_ && !currentDir_->dirkey().isEmpty() ? currentDir_ : rootZelvarDir();
}

ui::NavigationController* Sheet::nowNavigationController() const {
  ui::Window* const window = panel_->window();
  const ui::PagePtr root = window ? window->rootController() : nullptr;
  const auto* const tabs = dynamic_cast<ui::TabBarController*>(root.get());
  return tabs ? dynamic_cast<ui::NavigationController*>(tabs->selectedPage()) : nullptr;
}

void Sheet::addPhotos() {
  ui::NavigationController* const presenter = nowNavigationController();
  if (!presenter) return;
  const auto stack = ZVImagePickerViewController::inNavigation({.selectedDir = currentDir()});
  if (ZVAlbumsManager::albumLibraryAccessible()) {
    stack->setPages(
        {std::make_shared<ZVAlbumsPickerViewController>(currentDir()), stack->pages().front()},
        false);
  }
  presenter->present(stack, true);
}

void Sheet::addVideos() {
  ui::NavigationController* const presenter = nowNavigationController();
  if (!presenter) return;
  presenter->present(
      ZVImagePickerViewController::inNavigation(
          {.title = "选择视频", .filter = ZVAssetFilterType::videos, .selectedDir = currentDir()}),
      true);
}

void Sheet::addNote() {
  routes::open(*this, route::Link{"zelvar://noteeditor", ZVTransitionType::modal});
}

void Sheet::addFolder() {
  ui::NavigationController* const presenter = nowNavigationController();
  const ZelvarDirPtr dir = currentDir();
  if (presenter && dir) ZVUIAddFolderAction::createDir(dir->dirkey(), *presenter, completionBlock_);
}
