#include "app/features/preview/ZVPreviewUnsupportedFileViewController.h"

#include "app/services/local/ZVLocalFileManager.h"
#include "app/shared/share/ZVUIOpenTypeAction.h"

bool ZVPreviewUnsupportedFileViewController::canPreviewItem(const ListItem& item) {
  const auto file = item.as<ZelvarFile>();
  return file && file->type() != 0 && file->type() != ZelvarFile::document;
}

void ZVPreviewUnsupportedFileViewController::viewDidLoad() {
  ZVPreviewBaseFileViewController::viewDidLoad();
  summary_->setFrame(view()->bounds());
  summary_->button()->onTap(weakly([this](ui::Control&) { openZelvarFile(); }));
  view()->add(summary_);
}

void ZVPreviewUnsupportedFileViewController::reloadContentView() {
  const bool isLocal = ZVLocalFileManager::hasLocalFile(*currentFile());
  summary_->setFile(*currentFile());
  summary_->setHint(isLocal ? "此文件类型无法预览\n可以用其他应用打开"
                            : FileSummaryView::kDownloadFirstHint);
  summary_->button()->setTitle(isLocal ? "选择打开方式" : "下载");
}

void ZVPreviewUnsupportedFileViewController::setTitleAndParentTitle(const QString& title) {
  ZVPreviewBaseFileViewController::setTitleAndParentTitle(title);
  summary_->setName(title);
}

/// Goes by the disk: a download from a list may have finished since the page was filled.
void ZVPreviewUnsupportedFileViewController::openZelvarFile() {
  if (!currentFile()) return;
  reloadContentView();
  if (!ZVLocalFileManager::hasLocalFile(*currentFile())) return containerDownloadAction();
  ZVUIOpenTypeAction::sharedInstance()->executeInViewController(*this, currentFile());
}
