#pragma once

#include "app/features/preview/ZVPreviewFileDownloadViewController.h"
#include "app/shared/actions/UploadChooseDirectoryViewController.h"
#include "app/shared/pager/ZVPreviewBaseViewController.h"
#include "base/Executor.h"
#include "sdk/cloud/model/ZelvarFile.h"

/// The base of the viewers of cloud files: the title, the bars with the actions on the file, and
/// the choice between the download page and the content. A viewer fills in the hooks. Main thread.
class ZVPreviewBaseFileViewController : public ZVPreviewBaseViewController,
                                        public ZVPreviewFileDownloadViewControllerDelegate,
                                        public UploadChooseDirectoryViewControllerDelegate {
 public:
  /// False once there is a local copy, or a download of it has begun.
  static bool isFileNeedDownload(const ZelvarFile& file);

  /// Null when the item is no cloud file.
  const ZelvarFilePtr& currentFile() const { return currentFile_; }

  void setPreviewItem(const ListItem& item) override;
  void viewDidLoad() override;
  void willDisplay() override;

 protected:
  // Hooks
  /// A file without a local copy is downloaded before its content is shown.
  virtual bool shouldAutoDownload() const { return false; }
  /// Showing the file counts as recent activity.
  virtual bool isPreviewNeedNotifyServer() const { return false; }
  virtual void reloadContentView() {}
  /// The content is loaded again once the network is back.
  virtual bool lacksNetwork() const { return isUnreachable_; }
  /// Between two files: stop all work, and drop what is shown.
  virtual void clean();
  /// After the user has agreed.
  virtual void fileWillDeleteAction() {}
  virtual void setTitleAndParentTitle(const QString& title) { setTitle(title); }
  virtual void containerDownloadAction();

  /// For a newer version of the same file.
  void setCurrentFile(ZelvarFilePtr file) { currentFile_ = std::move(file); }
  bool isCurrentPage() const;
  bool showsDownloadPage() const { return downloadViewController_ != nullptr; }
  /// Puts off what a neighbour that only peeks in must not do, such as asking for a password.
  void onceCurrent(base::Block block);
  /// Like weakly(), and does nothing either once the page has been cleaned for another file.
  template <class Call>
  auto forThisFile(Call call) {
    return weakly([this, number = fileNumber_, call = std::move(call)](auto&&... values) {
      if (number == fileNumber_) call(std::forward<decltype(values)>(values)...);
    });
  }
  void addFillingChild(const ui::PagePtr& child);
  /// Null, after telling the user so, when the local copy has gone.
  QString localPathOrComplain() const;
  /// Covers the content until the next file.
  void showUnreadable(const QString& detail = "文件已损坏或格式不支持");
  void hideUnreadable();

 private:
  void showContent();
  void reportOperation(int type);
  void fileStatusChange(const platform::Notification& note);
  void loadAgain();
  void showDownloadViewController();
  void hideDownloadView();
  void previewFileDownloadViewControllerDownloadComplete(const ZelvarFile& file) override;

  // The bars and their actions
  void setUpBars();
  ui::BarItems defaultToolBarItems();
  void fetchStarState();
  void showStar(const ZelvarFile& file);
  void starAction();
  void deleteAction();
  void moreAction();
  void openWithAction();
  void moveAction();
  void didCancel(UploadChooseDirectoryViewController& chooser) override { chooser.dismiss(true); }
  void didConfirmChoose(UploadChooseDirectoryViewController& chooser,
                        const ZelvarDirPtr& dir) override;

  ZelvarFilePtr currentFile_;
  int fileNumber_ = 0;
  base::Block onceCurrent_;
  bool isFileMoved_ = false;
  bool owesPreviewReport_ = false;
  std::shared_ptr<ZVPreviewFileDownloadViewController> downloadViewController_;
  std::shared_ptr<ui::BarItem> starItem_;
  ui::ViewPtr unreadableView_;
  bool isUnreachable_ = false;
  platform::Observer observer_{this};
};
