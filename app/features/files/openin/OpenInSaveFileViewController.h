#pragma once

#include <QHash>

#include "app/features/files/openin/ZVOpenInFile.h"
#include "app/routes/ZVSchemeHandlerDelegate.h"
#include "app/shared/actions/UploadChooseDirectoryViewController.h"
#include "app/shared/images/TZImageView.h"
#include "platform/foundation/queues/DelayedCalls.h"
#include "platform/ui/controls/Button.h"
#include "platform/ui/view/Label.h"

/// A page that showed another app's file has gone.
inline const QString kOpenInSavePageDidCloseNotification =
    QStringLiteral("OpenInSavePageDidCloseNotification");

/// Saves files from other apps, or the content of a share link, into a folder of the user's cloud:
/// one of the last four used, or any other. Main thread.
class OpenInSaveFileViewController final : public ui::ViewController,
                                           public ui::TableDataSource,
                                           public ui::TableDelegate,
                                           public UploadChooseDirectoryViewControllerDelegate,
                                           public ZVSchemeHandlerDelegate {
 public:
  /// The files of "filepath" are moved, so that parameter counts only as the list of platform::Url
  /// that the router makes of files in the inbox. "folder" is the one to offer first, if any.
  static ui::PagePtr viewControllerWithUserInfos(const QVariantMap& params);

  /// At least one.
  explicit OpenInSaveFileViewController(QList<ZVOpenInFile> files);
  ~OpenInSaveFileViewController() override;

  ZVTransitionType transitionType() const override { return ZVTransitionType::modal; }
  std::optional<bool> hasDismissButton() const override { return true; }
  void viewDidLoad() override;
  void viewDidLayoutSubviews() override;

 private:
  void addFileInformation();
  void addSaveBar();

  // The folders
  void addRootIfEmpty();
  void findPath(const ZelvarDirPtr& dir);
  void pathFound(const ZelvarDirPtr& dir, const QString& path);
  void removeFolder(const ZelvarDirPtr& dir);
  int numberOfRowsInSection(ui::TableView&, int section) override;
  ui::CellPtr cellForRowAtIndexPath(ui::TableView&, ui::IndexPath path) override;
  void didSelectRowAtIndexPath(ui::TableView& table, ui::IndexPath path) override;
  void didCancel(UploadChooseDirectoryViewController& chooser) override { chooser.dismiss(true); }
  void didConfirmChoose(UploadChooseDirectoryViewController& chooser,
                        const ZelvarDirPtr& dir) override;
  /// Puts the folder first, and selects it.
  void updateOpenInHistoryPathWithDir(ZelvarDirPtr dir);

  // Saving
  void saveFileAction();
  void saveLocalFile(const ZelvarDirPtr& dir);
  void saveShare(const ZelvarDirPtr& dir);
  void upload(const ZelvarDirPtr& dir, bool force, bool jumps);
  /// Closes the page after a second, and opens the folder.
  void delayDismissAll(const ZelvarDirPtr& dir);
  void dismissAll(const ZelvarDirPtr& jumpTo = nullptr);

  const QList<ZVOpenInFile> files_;
  const ZVOpenInFile& savedFile_ = files_.front();  // the only one of a link
  /// The files are the uploads' then.
  bool isUploading_ = false;
  ZelvarDirList historyPathArrary_;
  QHash<QByteArray, QString> paths_;  // by the folders' keys
  int selectedIndex_ = 0;
  const std::shared_ptr<TZImageView> icon_ = std::make_shared<TZImageView>();
  std::shared_ptr<ui::Label> nameLabel_;
  std::shared_ptr<ui::Label> sizeLabel_;
  const std::shared_ptr<ui::TableView> tableView_ = std::make_shared<ui::TableView>();
  const std::shared_ptr<ui::Button> saveButton_ = std::make_shared<ui::Button>(QString("保存"));
  platform::DelayedCalls calls_;
};
