#pragma once

#include <map>

#include "app/features/preview/SaveContentOffsetUtils.h"
#include "app/features/preview/pdf/PDFContentView.h"
#include "platform/foundation/queues/DelayedCalls.h"
#include "platform/ui/pages/Keys.h"
#include "platform/ui/pages/ViewController.h"
#include "platform/ui/view/Label.h"

/// The pages of a PDF file, turned sideways from the one last read. Only five page views exist at a
/// time. Main thread.
class PreviewPDFReaderViewController final : public ui::ViewController,
                                             public ui::ScrollDelegate,
                                             public ui::Paged,
                                             public SaveContentOffsetUtilsDelegate {
 public:
  /// `broken` is called when the file is no readable PDF.
  PreviewPDFReaderViewController(const QString& path, std::function<void()> broken);

  /// Opens the document, and asks for its password if it has one. The view must have its size.
  void reloadContents(const QString& password = {});
  void switchCurrentPageZoom();
  bool turnToEnd(bool first) override;

  void viewDidLoad() override;
  void viewDidAppear(bool animated) override;

 private:
  void parsed(PDFReader::State state, int pageCount);
  void showInputPDFPasswordAlert();
  void loadLastContentHistory();
  void loadContentPages();
  QRectF pageFrameAtIndex(int index) const;
  void showPageNumber();

  void didScroll(ui::ScrollView&) override;
  void didEndDragging(ui::ScrollView& view, bool decelerates) override;
  void didEndDecelerating(ui::ScrollView& view) override;
  void scrollViewDidRestoreContentOffset(ui::ScrollView*, bool success) override;

  const std::shared_ptr<PDFReader> pdfReader_;
  const std::function<void()> broken_;
  const std::shared_ptr<SaveContentOffsetUtils> saveContentOffsetUtils_;
  const std::shared_ptr<ui::ScrollView> pageScrollView_ = std::make_shared<ui::ScrollView>();
  const std::shared_ptr<ui::Label> toast_;
  std::map<int, std::shared_ptr<PDFContentView>> contentPageViews_;
  bool isQuestionGone_ = false;
  bool hasTriedPassword_ = false;
  int pageCount_ = 0;
  int currentPageIndex_ = 0;
  platform::DelayedCalls calls_;
};
