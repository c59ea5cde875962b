#pragma once

#include "app/features/preview/ZVPreviewBaseFileViewController.h"
#include "app/features/preview/text/ZVScrollIndicator.h"
#include "app/features/preview/text/ZVTextObj.h"
#include "app/shared/views/messages/ZVEmptyView.h"
#include "platform/ui/pages/PageController.h"

/// The reader of text and source files: pages that turn upright, from the one last read. Main
/// thread; the file is cut into pages on a worker.
class ZVPreviewTextFileViewController final : public ZVPreviewBaseFileViewController,
                                              public ui::PageSource {
 public:
  static bool canPreviewItem(const ListItem& item);

 private:
  bool shouldAutoDownload() const override { return true; }
  bool isPreviewNeedNotifyServer() const override { return true; }
  void reloadContentView() override;
  void clean() override;
  void fileWillDeleteAction() override;

  void showLoading();
  void modelDidGrow();
  void showNoText();
  void showPages();
  void removeContent();
  /// Null beyond either end.
  ui::PagePtr readViewWithPage(int page);
  ui::PagePtr pageBefore(ui::PageController&, ui::ViewController& page) override;
  ui::PagePtr pageAfter(ui::PageController&, ui::ViewController& page) override;
  ui::PagePtr pageAtEnd(ui::PageController&, bool first) override;
  void didTurn(ui::PageController& pages, ui::ViewController& previous) override;

  ZVTextViewerConfig config_;
  std::shared_ptr<ZVTextObj> textModel_;
  ZVEmptyView::Ptr emptyView_;
  std::shared_ptr<LinearProgressView> progressBar_;
  std::shared_ptr<ui::PageController> pageViewController_;
  const std::shared_ptr<ZVScrollIndicator> scrollIndicator_ = std::make_shared<ZVScrollIndicator>();
};
