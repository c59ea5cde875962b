#include "app/features/preview/pdf/PDFHostViewController.h"

#include "app/features/preview/pdf/PreviewPDFReaderViewController.h"

void PDFHostViewController::viewDidLoad() {
  ZVPreviewBaseFileViewController::viewDidLoad();
  view()->addGesture(doubleTap_);
  doubleTap_->setLeavesTouches(true);  // a page of the server's zooms by itself
  doubleTap_->addTarget(weakly([this](ui::Gesture&) {
    if (reader_) reader_->switchCurrentPageZoom();
  }));
}

void PDFHostViewController::showPDF(const QString& path) {
  removeReader();
  const auto broken = forThisFile([this] {
    removeReader();
    showUnreadable();
  });
  reader_ = std::make_shared<PreviewPDFReaderViewController>(path, broken);
  addFillingChild(reader_);
  onceCurrent([reader = reader_] { reader->reloadContents(); });
}

void PDFHostViewController::clean() {
  ZVPreviewBaseFileViewController::clean();
  removeReader();
}

void PDFHostViewController::removeReader() {
  if (reader_) std::exchange(reader_, nullptr)->removeFromParent();
}
