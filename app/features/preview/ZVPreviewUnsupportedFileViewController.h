#pragma once

#include "app/features/preview/FileSummaryView.h"
#include "app/features/preview/ZVPreviewBaseFileViewController.h"

/// The page of a file that no viewer shows: it downloads the file, then offers it to other apps.
/// Main thread.
class ZVPreviewUnsupportedFileViewController final : public ZVPreviewBaseFileViewController {
 public:
  /// Any file of a category other than documents, so it belongs behind the viewers of those.
  static bool canPreviewItem(const ListItem& item);

  void viewDidLoad() override;
  bool isFullScreenModeEnabled() const override { return false; }

 private:
  void reloadContentView() override;
  void setTitleAndParentTitle(const QString& title) override;
  void openZelvarFile();

  const std::shared_ptr<FileSummaryView> summary_ = std::make_shared<FileSummaryView>(25);
};
