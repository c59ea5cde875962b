#pragma once

#include "app/features/preview/pdf/PDFHostViewController.h"

/// The viewer of PDF files that need no download any more. Main thread.
class ZVPreviewPDFFileViewController final : public PDFHostViewController {
 public:
  static bool canPreviewItem(const ListItem& item);

 private:
  bool shouldAutoDownload() const override { return true; }
  void reloadContentView() override;
};
