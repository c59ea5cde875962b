#include "app/features/preview/ZVPreviewImageViewController.h"

#include "app/common/device/CloudNetworkUtils.h"
#include "app/common/files/ZVFileUtils.h"
#include "app/features/preview/ZVPreviewFileInfoDetailViewController.h"
#include "app/services/local/ZVLocalFileManager.h"
#include "app/shared/actions/ZVUIDownloadAction.h"
#include "app/shared/pager/ZVContainerViewController.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/media/Pictures.h"
#include "sdk/cloud/model/ZelvarEXIF.h"

namespace {

constexpr const char* kTooLarge = "图片尺寸过大，可以用其他应用打开";

}  // namespace

bool ZVPreviewImageViewController::canPreviewItem(const ListItem& item) {
  const auto file = item.as<ZelvarFile>();
  return file && file->type() == ZelvarFile::picture;
}

/// The service's large picture is a still, and some files have none.
bool ZVPreviewImageViewController::shouldAutoDownload() const {
  return ZVFileUtils::isAnimatedImageFile(currentFile()->name()) ||
         currentFile()->thumbUrl().isEmpty();
}

void ZVPreviewImageViewController::viewDidLoad() {
  ZVPreviewBaseFileViewController::viewDidLoad();
  contentView_->setFrame(view()->bounds());
  contentView_->setResizing(ui::kFills);
  view()->add(contentView_);
}

void ZVPreviewImageViewController::willShowInContainerViewController(
    ZVContainerViewController& container, ui::TapGesture& tap) {
  tap.waitFor(contentView_->doubleTap());
  contentView_->setVerticalPopPan(container.transitionAnimationDownGesture());
}

void ZVPreviewImageViewController::reloadContentView() {
  contentView_->setFile(currentFile(), weakly([this] { showFailure(); }));
  if (!ZVFileUtils::isAnimatedImageFile(currentFile()->name())) return;
  gifPlayer_ = GifPlayer::play(ZVLocalFileManager::localFilePath(*currentFile()),
                               [this](const ui::Image& frame) { contentView_->setImage(frame); });
}

void ZVPreviewImageViewController::showFailure() {
  contentView_->setImage({});
  if (ZVLocalFileManager::hasLocalFile(*currentFile())) {
    const QString path = ZVLocalFileManager::localFilePath(*currentFile());
    return platform::media::isTooLarge(path) ? showUnreadable(kTooLarge) : showUnreadable();
  }
  if (!CloudNetworkUtils::isNetworkEnable()) {
    return showUnreadable(CloudNetworkUtils::noNetworkErrorDescription());
  }
  showUnreadable("图片加载失败");
  const auto arrived = forThisFile([this](const ZelvarEXIFList& details, const auto&) {
    const QString size = details.isEmpty() ? QString() : details.first()->dimension();
    const auto pixels = size.section('*', 0, 0).toLongLong() * size.section('*', 1).toLongLong();
    if (pixels <= platform::media::kMaxPixels) return;
    hideUnreadable();
    showUnreadable(kTooLarge);
  });
  ZVPreviewFileInfoDetailViewController::fetchDetailsOf(currentFile(), platform::onMain(arrived));
}

void ZVPreviewImageViewController::clean() {
  ZVPreviewBaseFileViewController::clean();
  gifPlayer_ = nullptr;
  contentView_->setFile(nullptr);
}

void ZVPreviewImageViewController::containerDownloadAction() {
  if (currentFile()) ZVUIDownloadAction::downloadFiles({currentFile()}, *this);
}
