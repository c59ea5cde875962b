#pragma once

#include <QVariantMap>

#include "platform/foundation/NotificationCenter.h"
#include "platform/ui/lists/TableView.h"
#include "platform/ui/pages/ViewController.h"
#include "sdk/cloud/model/ModelTypes.h"

class UploadChooseDirectoryViewController;
class ZVUploadCountButton;

/// The chooser never closes itself: call its dismiss().
class UploadChooseDirectoryViewControllerDelegate {
 public:
  virtual ~UploadChooseDirectoryViewControllerDelegate() = default;
  virtual void didCancel(UploadChooseDirectoryViewController& chooser) = 0;
  virtual void didConfirmChoose(UploadChooseDirectoryViewController& chooser,
                                const ZelvarDirPtr& dir) = 0;
  /// Before the name is asked for.
  virtual void addFolderDidSelect(UploadChooseDirectoryViewController&) {}
};

/// Lets the user pick a cloud folder. One chooser shows one folder; going down pushes another. Main
/// thread.
///
///   using Chooser = UploadChooseDirectoryViewController;
///   present(Chooser::inNavigation({.delegate = this, .confirmTitle = "移动"}), true);
class UploadChooseDirectoryViewController final : public ui::ViewController,
                                                  public ui::TableDataSource,
                                                  public ui::TableDelegate {
 public:
  /// What a chooser hands on to those that it pushes.
  struct Options {
    ui::Weak<UploadChooseDirectoryViewControllerDelegate> delegate;
    QString confirmTitle;
    uint64_t confirmButtonBadge = 0;
    /// Never listed.
    ZelvarItemList filterDirsOrFiles = {};
    bool hideCancelButton = false;
    /// The caller's own.
    QVariantMap userInfo = {};
  };

  /// The choosers from the root down to the folder; the root alone for null or an unknown one.
  static std::vector<ui::PagePtr> stackViewControllers(const ZelvarDirPtr& dir,
                                                       const Options& options);
  /// The same, ready to be presented.
  static std::shared_ptr<ui::NavigationController> inNavigation(const Options& options,
                                                                const ZelvarDirPtr& dir = nullptr);

  /// Null is the user's root.
  explicit UploadChooseDirectoryViewController(Options options, ZelvarDirPtr dir = nullptr);

  const ZelvarDirPtr& currentDir() const { return currentDir_; }
  const QVariantMap& userInfo() const { return options_.userInfo; }
  /// For this chooser alone.
  void setShouldShowFiles(bool shows) { shouldShowFiles_ = shows; }
  void setConfirmTitle(const QString& title);
  void setConfirmButtonBadge(uint64_t count);
  void setConfirmButtonUserEnabled(bool enabled);

  void viewDidLoad() override;
  void viewDidLayoutSubviews() override;

 private:
  void setupNavigationBar();
  void setupBottomBar();
  void beginLoadData();
  void fetchList();
  void showList(const ZelvarDirList& dirs, const ZelvarFileList& files);
  void updateFooter();
  void open(const ZelvarDirPtr& dir);
  void cancelAction();
  void confirmAction();
  void addFolderAction();

  int numberOfRowsInSection(ui::TableView&, int section) override;
  ui::CellPtr cellForRowAtIndexPath(ui::TableView& table, ui::IndexPath path) override;
  void didSelectRowAtIndexPath(ui::TableView& table, ui::IndexPath path) override;

  Options options_;
  ZelvarDirPtr currentDir_;
  ZelvarItemList fileObjects_;
  bool shouldShowFiles_ = true;
  const std::shared_ptr<ZVUploadCountButton> confirmButton_;
  std::shared_ptr<ui::TableView> tableView_;
  platform::Observer observer_{this};
};
