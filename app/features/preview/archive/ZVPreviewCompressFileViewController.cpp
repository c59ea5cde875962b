#include "app/features/preview/archive/ZVPreviewCompressFileViewController.h"

#include "app/common/LogModules.h"
#include "app/common/files/ZVFileUtils.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/features/preview/archive/ArchiveExtraction.h"
#include "app/features/preview/archive/ArchiveWebView.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/foundation/Log.h"

using ArchiveViewer = ZVPreviewCompressFileViewController;

namespace {

/// Not barInsets(): the page may have been made beside a neighbour in full screen.
constexpr QMarginsF kArchiveBars(0, 64, 0, 44);
constexpr double kYellowBarHeight = 45;
constexpr int kStillParsingCode = 1064;
constexpr const char* kPreviewError = "在线预览错误, 请尝试下载后本地查看";

}  // namespace

bool ArchiveViewer::canPreviewItem(const ListItem& item) {
  const auto file = item.as<ZelvarFile>();
  return file && ZVFileUtils::isCompressedFile(file->name()) &&
         ZVFileUtils::isOnlinePreviewSupportDocFile(file->name());
}

void ArchiveViewer::reloadContentView() {
  unSetupYellowBar();
  setHidesBottomToolBar(currentFile()->isShare());
  if (!currentFile()->isShare()) resetCompressToolBar();
  onceCurrent([this] {
    loadOnlinePreviewConfig();
    if (extraction_) extraction_->updateDecompressBarStatusWhenFirstEntered();
  });
}

void ArchiveViewer::clean() {
  ZVPreviewBaseFileViewController::clean();
  extraction_ = nullptr;
  loadingTip_.hide();
  removeList();
  unSetupYellowBar();
}

void ArchiveViewer::viewDidLayoutSubviews() {
  QRectF free = view()->bounds() - kArchiveBars;
  if (isHidesBottomToolBar()) free.setBottom(view()->height());
  if (yellowBar_) {
    yellowBar_->setFrame({0, free.top(), free.width(), kYellowBarHeight});
    free.setTop(free.top() + kYellowBarHeight);
  }
  if (onlineView_) onlineView_->setFrame(free);
}

// --- The list ---

void ArchiveViewer::loadOnlinePreviewConfig() {
  const ZelvarFilePtr& file = currentFile();
  if (file->fid().isEmpty() || file->pdirkey().isEmpty()) {
    platform::logDebug(kModuleView,
                       QString("文件%1,信息不全，无法加载在线预览信息").arg(file->name()));
    return showUnreadable(kPreviewError);
  }
  loadingTip_.show();
  OnlinePreview::fetch(file, forThisFile([this](const auto& preview, const platform::Error& error) {
                         loadingTip_.hide();
                         preview ? loadCurrentConfigWebView(*preview)
                                 : showPreviewError(error.code);
                       }));
}

void ArchiveViewer::loadCurrentConfigWebView(const OnlinePreview& preview) {
  removeList();
  onlineView_ = std::make_shared<ArchiveWebView>(preview, weakly([this] { showPreviewError(0); }));
  onlineView_->scrollView().setShowsIndicators(false);
  view()->insert(onlineView_, 0);
  viewDidLayoutSubviews();
  onlineView_->loadRequest(ArchiveWebView::kTimeoutSeconds);
}

void ArchiveViewer::showPreviewError(int code) {
  removeList();
  showUnreadable({});
  if (yellowBar_) view()->add(yellowBar_);
  if (!currentFile()->isShare() || code == 0) return ZVMessageTip::tip(kPreviewError);
  if (code == kStillParsingCode) return ZVMessageTip::warnning("解析中,请稍后重试");
  ZVMessageTip::error(cloudErrorDesc(cloudErrorWithCodeDesc(code), kPreviewError));
}

void ArchiveViewer::removeList() {
  if (onlineView_) std::exchange(onlineView_, nullptr)->removeFromParent();
}

// --- Extracting ---

void ArchiveViewer::resetCompressToolBar() {
  extraction_ = std::make_shared<ArchiveExtraction>(
      *this, currentFile(), [this](const QString& text) { setupYellowBar(text); });
  setToolbarItems({ui::BarItem::custom(extraction_->toolBarView())});
}

/// Null for none.
void ArchiveViewer::setupYellowBar(const QString& text) {
  if (yellowBar_) std::exchange(yellowBar_, nullptr)->removeFromParent();
  if (!text.isNull()) {
    yellowBar_ = view()->add(std::make_shared<ZVYellowBarViewHeader>());
    yellowBar_->setYellowBarObj(std::make_shared<ZVYellowBarObj>(ZVYellowBarObj{.showText = text}));
    yellowBar_->setCallBackViewController(this);
  }
  viewDidLayoutSubviews();
}
