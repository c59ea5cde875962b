#include "app/features/preview/text/ZVPreviewTextFileViewController.h"

#include "app/common/files/ZVFileUtils.h"
#include "app/features/preview/text/ZVTextPageController.h"

using ui::Image;

namespace {

constexpr double kIndicatorWidth = 6;
/// Clear of the bars, whether they show or not, so that the pages stay the same.
constexpr QMarginsF kBars(0, 64, 0, 44);
constexpr QMarginsF kTextMargins(10, 10, 10, 4);

int numberOf(const ui::ViewController& page) {
  return static_cast<const ZVTextPageController&>(page).page();
}

}  // namespace

bool ZVPreviewTextFileViewController::canPreviewItem(const ListItem& item) {
  const auto file = item.as<ZelvarFile>();
  return file && ZVFileUtils::isTextFile(file->name()) && !isFileNeedDownload(*file);
}

// --- Loading ---

void ZVPreviewTextFileViewController::reloadContentView() {
  removeContent();
  const QString path = localPathOrComplain();
  if (path.isNull()) return;
  showLoading();
  config_.textRect = view()->bounds() - kBars - kTextMargins;
  textModel_ = std::make_shared<ZVTextObj>(path, config_);
  textModel_->load(weakly([this] { modelDidGrow(); }));
  modelDidGrow();
}

void ZVPreviewTextFileViewController::showLoading() {
  emptyView_ = view()->add(ZVEmptyView::initWithEmptyImage(Image::named("img_empty_doc"),
                                                           "正在加载..", "首次加载请耐心等待"));
  emptyView_->setFrame(view()->bounds());
  progressBar_ = emptyView_->add(ZVPreviewFileDownloadViewController::makeProgressBar());
  progressBar_->setCenter(emptyView_->bounds().center() + QPointF(0, 120));
  progressBar_->setProgress(0.01);
}

/// Reading begins as soon as the page last read is known.
void ZVPreviewTextFileViewController::modelDidGrow() {
  scrollIndicator_->setTotalCount(textModel_->pageCount());
  if (pageViewController_) return;
  if (textModel_->record() < textModel_->pageCount()) return showPages();
  if (textModel_->isLoaded()) return showNoText();
  progressBar_->setProgress(std::max(textModel_->progress(), 0.01));
}

void ZVPreviewTextFileViewController::showNoText() {
  if (!textModel_->isEmptyFile()) {
    std::exchange(emptyView_, nullptr)->removeFromParent();
    return showUnreadable();
  }
  emptyView_->textLabel()->setText("空文本");
  emptyView_->detailTextLabel()->setText("没有内容");
  progressBar_->setHidden(true);
}

void ZVPreviewTextFileViewController::showPages() {
  std::exchange(emptyView_, nullptr)->removeFromParent();
  pageViewController_ = std::make_shared<ui::PageController>(true);
  pageViewController_->setSource(this);
  pageViewController_->setPage(readViewWithPage(textModel_->record()));
  addFillingChild(pageViewController_);

  QRectF track = view()->bounds() - kBars;
  track.setLeft(track.right() - kIndicatorWidth);
  view()->add(scrollIndicator_)->setFrame(track);
  scrollIndicator_->setIndex(textModel_->record());
}

void ZVPreviewTextFileViewController::clean() {
  ZVPreviewBaseFileViewController::clean();
  removeContent();
}

void ZVPreviewTextFileViewController::removeContent() {
  if (emptyView_) std::exchange(emptyView_, nullptr)->removeFromParent();
  if (pageViewController_) {
    pageViewController_->setSource(nullptr);
    std::exchange(pageViewController_, nullptr)->removeFromParent();
  }
  scrollIndicator_->removeFromParent();
  textModel_ = nullptr;
}

void ZVPreviewTextFileViewController::fileWillDeleteAction() {
  if (textModel_) textModel_->removeFromDisk();
}

// --- Turning pages ---

ui::PagePtr ZVPreviewTextFileViewController::readViewWithPage(int page) {
  if (page < 0 || page >= textModel_->pageCount()) return nullptr;
  return std::make_shared<ZVTextPageController>(page, textModel_->stringOfPage(page), config_);
}

ui::PagePtr ZVPreviewTextFileViewController::pageBefore(ui::PageController&,
                                                        ui::ViewController& page) {
  return readViewWithPage(numberOf(page) - 1);
}

ui::PagePtr ZVPreviewTextFileViewController::pageAfter(ui::PageController&,
                                                       ui::ViewController& page) {
  return readViewWithPage(numberOf(page) + 1);
}

ui::PagePtr ZVPreviewTextFileViewController::pageAtEnd(ui::PageController&, bool first) {
  return readViewWithPage(first ? 0 : textModel_->pageCount() - 1);
}

void ZVPreviewTextFileViewController::didTurn(ui::PageController& pages, ui::ViewController&) {
  textModel_->setRecord(numberOf(*pages.page()));
  scrollIndicator_->setIndex(textModel_->record());
}
