// The picker's bars, its destination, the start of the upload, and the same in the preview.

#include "app/common/device/CloudNetworkUtils.h"
#include "app/common/items/CloudItems.h"
#include "app/common/settings/CloudUserDefaultsUtils.h"
#include "app/services/tasks/CellularQuestion.h"
#include "app/services/tasks/upload/ZVUploadManager.h"
#include "app/shared/pager/ZVContainerViewController.h"
#include "app/shared/picker/ZVImagePickerViewController.h"
#include "app/shared/picker/ZVMaskButton.h"
#include "app/shared/transfers/ZVTaskBarButtonItemManager.h"
#include "app/shared/views/bars/ZVUploadToolBar.h"
#include "app/shared/views/drawing/ViewAnimation.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/ui/pages/NavigationController.h"

using Picker = ZVImagePickerViewController;

namespace {

const QString kUserDefaultsLastUploadPath = QStringLiteral("__LastUploadPath");
constexpr double kBarHeight = 44;
constexpr double kToolBarMargin = 16;  // of the preview's tool bar, which ours covers whole

/// Slides a bar in from so far below, or out.
void slide(const ui::ViewPtr& bar, bool shows, double distance, double seconds) {
  const QTransform away = QTransform::fromTranslate(0, distance);
  const bool isShown = !bar->isHidden() && bar->transform().isIdentity();
  if (shows == isShown) return;
  if (bar->isHidden()) bar->setTransform(away);
  bar->setHidden(false);
  ui::animate(
      seconds, [&] { bar->setTransform(shows ? QTransform() : away); },
      [bar](bool) { bar->setHidden(!bar->transform().isIdentity()); });
}

}  // namespace

// --- The bars ---

void Picker::setupBars() {
  const double bottom = view()->height();
  videoQualityBar_ = view()->add(std::make_shared<ZVVideoQualityBar>(
      QRectF(0, bottom - 2 * kBarHeight, view()->width(), kBarHeight)));
  videoQualityBar_->setHidden(true);
  videoQualityBar_->setDelegate(this);
  bootomToolBar_ = view()->add(makeToolBar(bottom - kBarHeight));
  bootomToolBar_->setResizing(ui::kFlexibleWidth | ui::kFlexibleTop);
  bootomToolBar_->setHidden(true);
  collectionView()->addToInset({0, 0, 0, 2 * kBarHeight});
  setDestination(options_.selectedDir);
}

std::shared_ptr<ZVUploadToolBar> Picker::makeToolBar(double y) {
  const auto bar = std::make_shared<ZVUploadToolBar>(QRectF(0, y, view()->width(), kBarHeight));
  bar->leftButton()->onTap(weakly([this](ui::Control&) { uploadPathAction(); }));
  const auto& button = bar->beginUploadButton();
  button->onTap(weakly([this, own = bar.get()](ui::Control&) { beginUploadAction(*own); }));
  button->setHidden(options_.hideUploadButton);
  if (options_.isFromShareAlbum || options_.passBackedupFile) {
    bar->pathBgView()->setHidden(true);
    button->setFrame(bar->bounds().adjusted(10, 7, -10, -7));
    button->setResizing(ui::kFlexibleWidth);
    button->setTitle(options_.isFromShareAlbum ? "分享" : "备份");
  }
  return bar;
}

void Picker::updateBeginUploadButtonTitle() {
  slide(videoQualityBar_, hasSelectedVideo(), 2 * kBarHeight, 0.3);
  tellDelegate();
  if (options_.hideUploadButton) return;
  const size_t count = selectedSet().size();
  slide(bootomToolBar_, count > 0, kBarHeight, 0.25);
  showCount(*bootomToolBar_, true);
  if (selectAllButton_) selectAllButton_->setSelected(count > 0 && count == itemCount());
}

void Picker::showCount(ZVUploadToolBar& bar, bool animated) {
  const auto& button = bar.beginUploadButton();
  const QString count = QString::number(selectedSet().size());
  if (count == button->countString()) return;
  button->setCountString(count);
  if (animated) animationReboundEffect(*button->countLabel());
}

ZVUploadQuality Picker::needCompress() const {
  const bool compresses = videoQualityBar_ && !videoQualityBar_->isOrigin();
  return compresses ? ZVUploadQuality::compressed : ZVUploadQuality::original;
}

// --- The destination ---

void Picker::restoreLastDestination() {
  const ZelvarDirPtr root = rootZelvarDir();
  if (!root || !options_.selectedDir || !options_.selectedDir->isEqual(*root)) return;
  const QVariantMap last =
      CloudUserDefaultsUtils::objectForUserKey(kUserDefaultsLastUploadPath).toMap();
  if (last.isEmpty()) return;
  const auto dir = std::make_shared<ZelvarDir>();
  dir->setDirkey(last["dirkey"].toByteArray());
  dir->setName(last["name"].toString());
  findPath(dir, [this, dir, before = options_.selectedDir](const QString& path) {
    const bool isThere = !path.isNull();
    if (isThere && before == options_.selectedDir) setDestination(dir);
  });
}

void Picker::setDestination(const ZelvarDirPtr& dir) {
  options_.selectedDir = dir;
  if (!dir) return showDestination(" Zelvar");
  findPath(dir, [this, dir](const QString& path) {
    if (dir == options_.selectedDir) showDestination(path.isNull() ? dir->name() : path);
  });
}

/// The cache may be busy.
void Picker::findPath(const ZelvarDirPtr& dir, std::function<void(const QString& path)> found) {
  platform::Queue::global().async(
      [dir, found = platform::onMain(weakly(std::move(found)))] { found(fullPath(*dir)); });
}

void Picker::showDestination(const QString& path) {
  destination_ = "上传目录: " + path;
  for (const auto& bar : {bootomToolBar_, containerBottomToolBar_}) {
    if (bar) bar->leftButton()->setTitle(destination_);
  }
}

void Picker::uploadPathAction() {
  // By the stack, since the preview may cover the picker.
  navigationController()->present(
      UploadChooseDirectoryViewController::inNavigation({.delegate = this, .confirmTitle = "确定"}),
      true);
}

void Picker::didCancel(UploadChooseDirectoryViewController& chooser) {
  chooser.dismiss(true);
}

void Picker::didConfirmChoose(UploadChooseDirectoryViewController& chooser,
                              const ZelvarDirPtr& dir) {
  setDestination(dir);
  chooser.dismiss(true);
}

// --- The upload ---

void Picker::beginUploadAction(ZVUploadToolBar& bar) {
  const bool costs = CloudNetworkUtils::is3G() && !selectedSet().isEmpty();
  if (!costs) return startUpload(bar, false);
  askForCellular(weakly([this, &bar] { startUpload(bar, true); }), navigationController());
}

void Picker::startUpload(ZVUploadToolBar& bar, bool force) {
  if (isClosing_) return;  // a double tap would upload everything twice
  // The photos may have gone during the question, with the app's access to them.
  if (selectedSet().isEmpty()) return ZVMessageTip::warnning("没有选中上传文件");
  const auto self = ui::strong(this);
  const ZVAssetInfoList assets = selectedAssets();
  const ZelvarDirPtr dir = options_.selectedDir;
  const auto& uploads = ZVUploadManager::sharedInstance();
  if (options_.isFromShareAlbum) {
    const auto delegate = options_.delegate.lock();
    if (delegate) delegate->didComfirmUploadSelectedInfos(assets, needCompress());
  } else if (options_.passBackedupFile) {
    uploads->uploadAssets(assets, force, needCompress());
  } else {
    uploads->uploadAssets(assets, dir ? dir->dirkey() : QByteArray(), force, needCompress());
  }
  if (dir && !dir->dirkey().isEmpty() && !dir->name().isEmpty()) {
    CloudUserDefaultsUtils::setUserObject(
        QVariantMap{{"dirkey", dir->dirkey()}, {"name", dir->name()}}, kUserDefaultsLastUploadPath);
  }
  ui::ViewController* const page = bar.nearestController();
  close();
  const auto transfers = ZVTaskBarButtonItemManager::instance()->currentShowBarButtonItem();
  if (transfers && page) {
    animationFromeLabel(bar.beginUploadButton()->countLabel(), *transfers->countLabel(), *page);
  }
}

/// A link pushes the picker onto a tab's stack, where there is nothing to dismiss.
void Picker::close() {
  ui::NavigationController* const stack = navigationController();
  if (!stack || std::exchange(isClosing_, true)) return;
  if (stack->presenting()) return stack->dismiss(true);
  const auto& pages = stack->pages();
  const auto own = std::ranges::find(pages, this, &ui::PagePtr::get);
  // Not by popTo(), which a stack refuses while the picker still slides in.
  if (own != pages.begin() && own != pages.end()) stack->setPages({pages.begin(), own}, true);
}

// --- The preview ---

std::shared_ptr<ZVContainerViewController> Picker::makeContainer(ui::IndexPath path) {
  const auto container = ZVCollectionViewController::makeContainer(path);
  container->setZvTransitionAnimationStyle(kTransitionPicture);
  if (bottomContainerToolBarHidden_) return container;

  containerBottomToolBar_ = makeToolBar(0);
  containerBottomToolBar_->leftButton()->setTitle(destination_);
  showCount(*containerBottomToolBar_, false);
  container->setBottomToolBarItems(
      {ui::BarItem::fixedSpace(-kToolBarMargin), ui::BarItem::custom(containerBottomToolBar_)});

  const auto qualityBar = std::make_shared<ZVVideoQualityBar>(videoQualityBar_->bounds());
  qualityBar->setDelegate(this);
  qualityBar->setIsOrigin(videoQualityBar_->isOrigin());
  const bool isVideo = itemAt(path).as<ZVAssetInfo>()->type() == ZVAssetInfo::Type::video;
  qualityBar->setHidden(!isVideo || !hasSelectedVideo());
  container->setQualityBar(qualityBar);
  return container;
}

void Picker::containerDidSelectItemAtIndexPath(ZVContainerViewController& container,
                                               ui::IndexPath) {
  updateContainerBars(container, true);
}

void Picker::scrollFromIndex(ZVContainerViewController& container, int from, int to,
                             const ListItem& object) {
  ZVCollectionViewController::scrollFromIndex(container, from, to, object);
  updateContainerBars(container, false);
}

void Picker::updateContainerBars(ZVContainerViewController& container, bool animated) {
  if (container.isCurrentPreviewVideo() && container.isSelectedVideo()) {
    container.showQualityBarAnimating();
  } else {
    container.hideQualityBarAnimating();
  }
  if (containerBottomToolBar_) showCount(*containerBottomToolBar_, animated);
  tellDelegate();
}

void Picker::settingChanged(ZVVideoQualityBar&, bool isOrigin) {
  videoQualityBar_->setIsOrigin(isOrigin);
  tellDelegate();
}
