#pragma once

#include "app/features/preview/FileSummaryView.h"
#include "app/services/tasks/records/ZVDownloadTaskInfo.h"
#include "app/shared/screens/LinearProgressView.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/ui/pages/ViewController.h"

class ZVPreviewFileDownloadViewControllerDelegate {
 public:
  virtual ~ZVPreviewFileDownloadViewControllerDelegate() = default;
  /// The record is the newer one when the file was edited since it was listed.
  virtual void previewFileDownloadViewControllerDownloadComplete(const ZelvarFile& file) = 0;
};

/// Lies over a viewer while its file is downloaded: progress, pause and continue. The download is a
/// task of the download manager, and goes on when the page has gone. Main thread.
class ZVPreviewFileDownloadViewController final : public ui::ViewController {
 public:
  using Delegate = ZVPreviewFileDownloadViewControllerDelegate;

  /// The delegate is told once.
  explicit ZVPreviewFileDownloadViewController(ui::Weak<Delegate> delegate) : delegate_(delegate) {}

  /// Tells the user when there is not enough room for the file.
  static bool checkFreeSpace(const ZelvarFile& file);
  static std::shared_ptr<LinearProgressView> makeProgressBar();

  /// A video is also saved to the photo album.
  void setFile(const ZelvarFile& file, int64_t type);
  void startDownloadFile();

  void viewDidLoad() override;

 private:
  void buildProgressRow();
  void checkIfFileNeedDownload();
  void pauseDownload();
  /// Null when the notification is about anything but this download.
  ZVTaskInfoPtr ownTask(const platform::Notification& note) const;
  void downloadStatusChange(const ZVTaskInfo& task);
  void pauseDownloadUI();
  void continueDownloadUI(double progress);

  ui::Weak<Delegate> delegate_;
  ZVDownloadTaskInfoPtr downloadTask_;
  const std::shared_ptr<FileSummaryView> summary_ = std::make_shared<FileSummaryView>(11);
  const ui::ViewPtr progressRow_ = std::make_shared<ui::View>();
  const std::shared_ptr<LinearProgressView> progressView_ = makeProgressBar();
  std::shared_ptr<ui::Label> fileProgressLabel_;
  platform::Observer observer_{this};
};
