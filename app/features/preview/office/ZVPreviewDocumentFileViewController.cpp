#include "app/features/preview/office/ZVPreviewDocumentFileViewController.h"

#include <QFileInfo>

#include "app/common/LogModules.h"
#include "app/common/device/CloudNetworkUtils.h"
#include "app/common/files/ZVFileUtils.h"
#include "app/features/preview/office/OfficeApp.h"
#include "app/features/preview/online/FileWebView.h"
#include "app/services/local/ZVLocalFileManager.h"
#include "app/shared/actions/ActionSupport.h"
#include "app/shared/pager/ZVContainerViewController.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "base/Process.h"
#include "platform/documents/OfficeConverter.h"
#include "platform/foundation/DeviceFacts.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/ui/view/Fonts.h"
#include "sdk/cloud/facade/ZelvarSDK.h"

using base::LogLevel;
using platform::Error;
using platform::Queue;
using DocumentViewer = ZVPreviewDocumentFileViewController;

namespace {

constexpr double kPageTimeoutSeconds = 10;
constexpr double kSecondsBeforeUpdate = 2;
constexpr int kGivingUpAttempt = 3;

struct Converter : platform::OfficeConverter {
  Converter() : OfficeConverter(platform::temporaryFolder() + "OfficeViewer") {}
};

/// Those that have loaded their view; some may have gone.
struct DocumentPages {
  std::vector<ui::Weak<DocumentViewer>> all;
};

void logViewer(const QString& text, LogLevel level = LogLevel::debug) {
  platform::log(level, kModuleView, text);
}

}  // namespace

bool DocumentViewer::canPreviewItem(const ListItem& item) {
  const auto file = item.as<ZelvarFile>();
  return file && (file->type() == ZelvarFile::document ||
                  !ZVFileUtils::officeURLSchemePrefix(file->name()).isNull());
}

void DocumentViewer::viewDidLoad() {
  PDFHostViewController::viewDidLoad();
  auto& pages = base::shared<DocumentPages>()->all;
  std::erase_if(pages, [](const auto& page) { return !page.lock(); });
  pages.emplace_back(this);
}

void DocumentViewer::reloadContentView() {
  onceCurrent([this] {
    removeContent();
    ZVLocalFileManager::hasLocalFile(*currentFile()) ? convertLocalCopy()
                                                     : loadOnlinePreviewConfig();
  });
}

void DocumentViewer::clean() {
  PDFHostViewController::clean();
  removeContent();
}

void DocumentViewer::removeContent() {
  loadingTip_.hide();
  conversion_ = nullptr;
  removeReader();
  if (fileWebView_) std::exchange(fileWebView_, nullptr)->removeFromParent();
  if (editButton_) std::exchange(editButton_, nullptr)->removeFromParent();
}

void DocumentViewer::setFullScreen(bool fullScreen) {
  PDFHostViewController::setFullScreen(fullScreen);
  if (editButton_) editButton_->setHidden(fullScreen);
}

void DocumentViewer::buildEditButton() {
  if (!office::isEditable(*currentFile())) return;
  editButton_ = view()->add(std::make_shared<ui::Button>(
      QString("编辑"), weakly([this](ui::Control&) { office::edit(*currentFile()); })));
  editButton_->setFont(ui::systemFont(13));
  editButton_->setTitleColor(Qt::black);
  editButton_->setTitleInsets({5, 0, 0, 0});
  editButton_->setImageInsets({0, 0, 5, 0});
  editButton_->setBackgroundImage(ui::Image::named("office_background"));
  const QString app = ZVFileUtils::officeURLSchemePrefix(currentFile()->name());
  if (!app.isNull()) editButton_->setImage(ui::Image::named(app));
  constexpr QSizeF kSize(76, 30);
  editButton_->setFrame({QPointF(12, view()->height() - 56 - kSize.height()), kSize});
  editButton_->setHidden(isFullScreen());
}

// --- A local copy ---

void DocumentViewer::convertLocalCopy() {
  const QString path = localPathOrComplain();
  if (path.isNull()) return;
  loadingTip_.show("加载中...");
  conversion_ = std::make_shared<bool>();
  const std::weak_ptr<void> wanted = conversion_;
  const auto done = platform::onMain(weakly([this, wanted](const QString& pdfPath, bool isLocked) {
    if (!wanted.expired()) converted(pdfPath, isLocked);
  }));
  const Converter::Document document{path, QFileInfo(currentFile()->name()).suffix()};
  Queue::global().async([=, converter = base::shared<Converter>()] {
    const QString pdfPath = converter->convert(document, [&] { return !wanted.expired(); });
    done(pdfPath, pdfPath.isNull() && Converter::isLocked(document.path));
  });
}

void DocumentViewer::converted(const QString& pdfPath, bool isLocked) {
  loadingTip_.hide();
  if (isLocked) return showUnreadable("文档已加密，可以用其他应用打开");
  if (pdfPath.isNull()) return showUnreadable();
  showPDF(pdfPath);
  buildEditButton();
}

// --- The online preview ---

void DocumentViewer::loadOnlinePreviewConfig() {
  loadingTip_.show();
  const auto arrived = [this](const std::optional<OnlinePreview>& preview, const Error& error) {
    loadingTip_.hide();
    if (preview) return buildAndLoadWebView(*preview);
    const ZelvarFile& file = *currentFile();
    if (error) {
      logViewer(QString("文件：%1 fid: %2 过大，无法在线预览，尝试下载到本地预览")
                    .arg(file.name(), file.fid()));
    } else {
      logViewer("在线预览不支持当前文件" + file.name(), LogLevel::error);
    }
    showPreviewErrorAndDownload();
  };
  OnlinePreview::fetch(currentFile(), forThisFile(arrived));
}

void DocumentViewer::buildAndLoadWebView(const OnlinePreview& preview) {
  if (showsDownloadPage()) return;
  logViewer("拉取更新的之后的sha是" + currentFile()->sha().toHex());
  removeContent();
  fileWebView_ = view()->add(
      std::make_shared<FileWebView>(preview, weakly([this] { showPreviewErrorAndDownload(); })));
  fileWebView_->setFrame(view()->bounds());
  fileWebView_->setResizing(ui::kFills);
  fileWebView_->scrollView().pan().addTarget(
      weakly([this](ui::Gesture& pan) { panAction(static_cast<ui::PanGesture&>(pan)); }));
  fileWebView_->loadRequest(kPageTimeoutSeconds);
  buildEditButton();
}

void DocumentViewer::showPreviewErrorAndDownload() {
  removeContent();
  if (showsDownloadPage()) return;
  ZVMessageTip::tip("在线预览错误,将尝试下载到本地预览");
  if (currentFile()->name().isEmpty()) {
    return platform::logError(kModuleUI, "详情页名字为空，不可以下载！");
  }
  containerDownloadAction();
  if (showsDownloadPage()) return;
  showUnreadable(CloudNetworkUtils::isNetworkEnable()
                     ? QString()
                     : CloudNetworkUtils::noNetworkErrorDescription());
}

void DocumentViewer::panAction(const ui::PanGesture& pan) {
  const double speed = pan.velocity(view().get()).y();
  if (pan.state() != ui::GestureState::began || speed == 0 || !container()) return;
  if (const bool isUpward = speed < 0; isUpward != isFullScreen()) {
    container()->setFullScreen(isUpward);
  }
}

// --- Back from the office app ---

ui::PagePtr DocumentViewer::viewControllerWithUserInfos(const QVariantMap& params) {
  const ZelvarFilePtr file = office::fileOfReturnLink(params);
  if (!file) return nullptr;
  for (const auto& each : base::shared<DocumentPages>()->all) {
    const auto page = each.lock();
    if (page && page->view()->window() && page->currentFile() &&
        page->currentFile()->fid() == file->fid()) {
      page->returnFromEdit();
      return nullptr;
    }
  }
  const auto page = std::make_shared<DocumentViewer>();
  page->view()->setBackgroundColor(Qt::white);
  page->navigationItem()->setLeftItem(
      ui::BarItem::text("关闭", page->weakly([&page = *page](ui::BarItem&) {
        page.clean();
        page.dismiss(true);
      })));
  page->setCurrentFile(file);
  page->returnFromEdit();
  return page;
}

/// The file that was uploaded from stays: it may be the user's only original.
void DocumentViewer::returnFromEdit() {
  ZVLocalFileManager::deleteTempFile(*currentFile());
  ZVLocalFileManager::deleteDownloadFile(*currentFile());
  loadingTip_.show("加载中...");
  later(kSecondsBeforeUpdate, [this] { updateFileInfo(1); });
}

void DocumentViewer::updateFileInfo(int attempt) {
  if (attempt == kGivingUpAttempt) {
    loadingTip_.hide();
    return ZVMessageTip::warnning("拉取最新文件失败，请稍后重试");
  }
  const auto arrived = [this, attempt](const ZelvarFilePtr& file, bool isReady, uint32_t delayMs,
                                       const Error& error) {
    if (error) logViewer(QString("218047 命令字错误%1").arg(error.code));
    if (isReady && file) return showNewVersion(file, delayMs);
    later(kGivingUpAttempt - attempt, [this, attempt] { updateFileInfo(attempt + 1); });
  };
  base::shared<ZelvarSDK>()->fetchNewOfficeFileInfo(currentFile(), platform::deviceIdentifier(),
                                                    platform::onMain(forThisFile(arrived)));
}

void DocumentViewer::showNewVersion(const ZelvarFilePtr& file, uint32_t delayMs) {
  const ZelvarFilePtr old = currentFile();
  setTitleAndParentTitle(file->name());
  logViewer("拉取更新的之前的sha是" + old->sha().toHex());
  loadingTip_.hide();
  if (file->fid() == old->fid()) {
    if (file->sha() == old->sha()) return;
    file->setIsStared(old->isStared());
    file->setStarTime(old->starTime());
  }
  setCurrentFile(file);
  later(delayMs / 1000.0, [this] { loadOnlinePreviewConfig(); });
  base::shared<ZelvarSDK>()->cloudChanged();
}

void DocumentViewer::later(double seconds, base::Block block) {
  Queue::main().after(seconds, forThisFile(std::move(block)));
}
