#include "app/features/preview/media/MediaFileViewController.h"

#include "app/common/device/CloudDeviceManager.h"
#include "app/common/device/CloudNetworkUtils.h"
#include "app/services/local/ZVLocalFileManager.h"
#include "app/services/tasks/download/ZVDownloadUtil.h"
#include "app/shared/actions/ZVUIDownloadAction.h"
#include "app/shared/pager/ZVContainerViewController.h"

namespace {

void findSourceOf(const ZelvarFilePtr& file, const PlayerView::SourceBlock& found) {
  if (ZVLocalFileManager::hasLocalFile(*file)) {
    return found(ZVLocalFileManager::localFilePath(*file), {});
  }
  // Address and cookie belong together, and a download may check the same model meanwhile.
  ZVDownloadUtil::checkDownloadFile(
      copyOf(*file), 0, [found](const ZelvarFilePtr& checked, const platform::Error& error) {
        platform::HttpRequest request;
        request.url = checked->downloadUrl();
        request.headers = {
            {"User-Agent", CloudDeviceManager::appUserAgent().toUtf8()},
            {"Cookie", (checked->cookieName() + '=' + checked->cookieValue()).toUtf8()}};
        found(request, error);
      });
}

}  // namespace

void MediaFileViewController::reloadContentView() {
  if (playerView_) return;
  playerView_ = std::make_shared<PlayerView>(PlayerView::Media{
      .kind = kind_,
      .findSource = std::bind_front(findSourceOf, currentFile()),
      .duration = static_cast<double>(currentFile()->duration()) / 1000,
      .startAt = storedPosition(),
      .stoppedAt = positionStore(),
      .unreadable = weakly([this] {
        std::exchange(playerView_, nullptr)->removeFromParent();
        if (isCurrentPage()) container()->setFullScreen(false);
        showUnreadable();
      }),
      .playingChanged = playingObserver(),
  });
  view()->insert(playerView_, 0);
  playerView_->setShowsBar(!isFullScreen());
  decorate(playerView_);
  viewDidLayoutSubviews();
}

void MediaFileViewController::clean() {
  ZVPreviewBaseFileViewController::clean();
  if (!playerView_) return;
  pause();
  std::exchange(playerView_, nullptr)->removeFromParent();
}

void MediaFileViewController::viewDidLayoutSubviews() {
  if (!playerView_) return;
  playerView_->setFrame(view()->bounds());
  playerView_->setInsets(toolbarItems().empty() ? QMarginsF() : barInsets());
}

void MediaFileViewController::setFullScreen(bool fullScreen) {
  ZVPreviewBaseFileViewController::setFullScreen(fullScreen);
  if (playerView_) playerView_->setShowsBar(!fullScreen);
}

void MediaFileViewController::willDisplay() {
  ZVPreviewBaseFileViewController::willDisplay();
  if (!playerView_ || !container()->isMovingToParent()) return;
  if (!CloudNetworkUtils::is3G() || ZVLocalFileManager::hasLocalFile(*currentFile())) {
    playerView_->play();
  }
}

void MediaFileViewController::viewWillDisappear(bool animated) {
  ZVPreviewBaseFileViewController::viewWillDisappear(animated);
  if (kind_ == platform::Player::Kind::video) pause();
}

void MediaFileViewController::pause() {
  if (playerView_) playerView_->pause();
}

/// In the background, so that the playing goes on.
void MediaFileViewController::containerDownloadAction() {
  if (currentFile()) ZVUIDownloadAction::downloadFiles({currentFile()}, *this);
}
