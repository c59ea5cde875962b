#include "app/features/preview/pdf/PDFContentView.h"

#include "app/shared/views/messages/ZVEmptyView.h"
#include "platform/ui/view/Screen.h"

namespace {

constexpr double kBestZoom = 1;
constexpr double kTapZoom = 3;
constexpr double kLargestZoom = 10;

}  // namespace

PDFContentView::PDFContentView(std::shared_ptr<PDFReader> pdfReader)
    : pdfReader_(std::move(pdfReader)) {
  setDelegate(this);
  setZoomRange(kBestZoom, kLargestZoom);
}

void PDFContentView::reloadPDFAtPageIndex(int index) {
  resetPageLayout();
  if (renderView_) std::exchange(renderView_, nullptr)->removeFromParent();
  if (unreadableView_) std::exchange(unreadableView_, nullptr)->removeFromParent();
  pageIndex_ = std::make_shared<int>(index);
  const std::weak_ptr<int> load = pageIndex_;
  pdfReader_->pageThumbAtIndex(index, size() * ui::Screen::main().scale(), load,
                               weakly([this, load](QSizeF pageSize, const ui::Image& thumbnail) {
                                 if (load.expired()) return;
                                 if (!thumbnail) return showUnreadable();
                                 showPage(*pageIndex_, pageSize, thumbnail);
                               }));
}

void PDFContentView::showUnreadable() {
  unreadableView_ = add(ZVEmptyView::initWithEmptyImage(ui::Image::named("img_empty_doc"),
                                                        "无法预览此页", "页面已损坏或格式不支持"));
  unreadableView_->setBackgroundColor(Qt::white);
  unreadableView_->setFrame(bounds());
}

void PDFContentView::showPage(int index, QSizeF pageSize, const ui::Image& thumbnail) {
  const QSizeF fitted = pageSize.scaled(size(), Qt::KeepAspectRatio);
  const double toPage = pageSize.width() / fitted.width();
  renderView_ = add(std::make_shared<ui::TiledView>([reader = pdfReader_, index, toPage](
                                                        const QRectF& part, double scale) {
    return reader->drawPage(index, {part.topLeft() * toPage, part.size() * toPage}, scale / toPage);
  }));
  renderView_->setTakesTouches(false);
  renderView_->setBounds({{}, fitted});
  renderView_->setThumbnail(thumbnail);
  resetPageLayout();
}

void PDFContentView::resetPageLayout() {
  zoomSharply(kBestZoom, false);
}

void PDFContentView::switchZoom() {
  zoomSharply(zoom() >= kTapZoom || zoom() < kBestZoom ? kBestZoom : kTapZoom, true);
}

void PDFContentView::zoomSharply(double zoom, bool animated) {
  if (!renderView_) return;
  setZoom(zoom, animated);
  renderView_->setZoom(zoom);
}

void PDFContentView::didEndZooming(ui::ScrollView&, ui::View*, double) {
  if (renderView_) renderView_->setZoom(zoom());
}
