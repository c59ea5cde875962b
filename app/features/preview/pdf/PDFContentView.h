#pragma once

#include "app/features/preview/pdf/PDFReader.h"
#include "platform/ui/lists/ScrollView.h"
#include "platform/ui/view/TiledView.h"

/// One page of a PDF document to zoom into: a thumbnail first, sharp tiles over it. Used again for
/// other pages. Main thread.
class PDFContentView final : public ui::ScrollView, public ui::ScrollDelegate {
 public:
  explicit PDFContentView(std::shared_ptr<PDFReader> pdfReader);

  /// Call it after the view has its size.
  void reloadPDFAtPageIndex(int index);
  void resetPageLayout();
  /// Between the whole page and the zoom of a double tap.
  void switchZoom();

 private:
  void showPage(int index, QSizeF pageSize, const ui::Image& thumbnail);
  void showUnreadable();
  void zoomSharply(double zoom, bool animated);
  ui::View* viewForZooming(ui::ScrollView&) override { return renderView_.get(); }
  void didEndZooming(ui::ScrollView&, ui::View*, double) override;

  const std::shared_ptr<PDFReader> pdfReader_;
  std::shared_ptr<int> pageIndex_;  // a new one for each load, which calls off the one before
  std::shared_ptr<ui::TiledView> renderView_;
  ui::ViewPtr unreadableView_;
};
