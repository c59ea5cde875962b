#pragma once

#include "app/features/sharedfolders/SharedListViewController.h"
#include "app/features/sharedfolders/ZVShareDocChooseProtocol.h"

/// One folder of a shared folder, with all that a member can do in it: preview, download, save to
/// the own cloud, rename, delete, and at the top level add files. Main thread.
class ZVShareDocGroupDetailViewController final : public SharedListViewController,
                                                  public ZVShareDocChooseProtocol {
 public:
  /// `rootDir` is the shared folder as its list delivers it. `toShare` is copied into it at once.
  ZVShareDocGroupDetailViewController(ZelvarDirPtr currentDir, ZelvarDirPtr rootDir,
                                      sharedfolders::OwnItems toShare = {});

  void beginLoadData(bool refresh) override;
  void viewDidLoad() override;
  void viewWillAppear(bool animated) override;

 private:
  using ItemAction = void (ZVShareDocGroupDetailViewController::*)(const ZelvarItemPtr&);

  uint64_t ownerUin() const { return sharedfolders::ownerUinOf(*rootDir_); }
  void showListing(const ZelvarFileList& files, const ZelvarDirList& dirs, bool finished);
  CloudLists shownLists() const override;
  void askForNews(ZelvarSDK::StatusBlock answered) override;
  void fetchName();
  void didSelectItem(ui::IndexPath path) override;

  // Actions on one item, from its row's menu or the preview's tool bar
  std::shared_ptr<ZVContainerViewController> makeContainer(ui::IndexPath path) override;
  void didClickedDropDownButton(ZVBaseListCollectionViewCell& cell, ui::Button&) override;
  void saveToZelvarAction(const ZelvarItemPtr& item);
  void downloadAction(const ZelvarItemPtr& item);
  void showFileInfo(const ZelvarItemPtr& item);
  void renameAction(const ZelvarItemPtr& item);
  void deleteAction(const ZelvarItemPtr& item);
  void sendDelete(const ZelvarItemPtr& item);
  void didConfirmChoose(UploadChooseDirectoryViewController& chooser,
                        const ZelvarDirPtr& dir) override;

  // Adding files
  void didSelectAction() override;
  void shareWithFiles(const sharedfolders::OwnItems& items, const ZVAssetInfoList& localFiles,
                      ZVUploadQuality quality) override;
  void copyIn(const sharedfolders::OwnItems& items);
  void closeChooser();

  const ZelvarDirPtr currentDir_;
  const ZelvarDirPtr rootDir_;
  sharedfolders::OwnItems toShare_;
  uint64_t newestLoad_ = 0;
  std::weak_ptr<ZVContainerViewController> containerViewController_;
  std::weak_ptr<ui::ViewController> chooser_;
};
