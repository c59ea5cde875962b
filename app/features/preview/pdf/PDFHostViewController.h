#pragma once

#include "app/features/preview/ZVPreviewBaseFileViewController.h"
#include "platform/ui/touch/TapGesture.h"

class PreviewPDFReaderViewController;

/// The base of the viewers that show their file in the PDF reader, as it is or converted. Main
/// thread.
class PDFHostViewController : public ZVPreviewBaseFileViewController {
 public:
  void viewDidLoad() override;
  void willShowInContainerViewController(ZVContainerViewController&, ui::TapGesture& tap) override {
    tap.waitFor(doubleTap_);
  }

 protected:
  bool isPreviewNeedNotifyServer() const override { return true; }
  void clean() override;

  void showPDF(const QString& path);
  void removeReader();

 private:
  const std::shared_ptr<ui::TapGesture> doubleTap_ = std::make_shared<ui::TapGesture>(2);
  std::shared_ptr<PreviewPDFReaderViewController> reader_;
};
