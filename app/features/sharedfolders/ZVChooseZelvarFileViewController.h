#pragma once

#include "app/features/sharedfolders/ZVShareDocChooseProtocol.h"
#include "app/shared/screens/list/ZVBaseViewController.h"

class ZVUploadToolBar;

/// One folder of the user's own cloud, from which files and folders are chosen for a shared folder.
/// Going down pushes another, and starts the selection anew. Main thread.
class ZVChooseZelvarFileViewController : public ZVBaseViewController {
 public:
  /// Null is the user's root.
  ZVChooseZelvarFileViewController(ui::Weak<ZVShareDocChooseProtocol> shareDelegate,
                                   ZelvarDirPtr currentDir);

  void beginLoadData(bool refresh) override;
  /// It never leaves edit mode.
  void setEditing(bool, bool animated = false, ui::Finished completion = {}) override;
  void viewDidLoad() override;

 protected:
  // What is chosen beside the cloud's items
  virtual ZVAssetInfoList localItems() { return {}; }
  virtual ZVUploadQuality uploadQuality() const { return ZVUploadQuality::original; }

  virtual void clearSelectItems();
  /// Shows the count on the button.
  void refreshSelectItems();
  void shareItemAction();

 private:
  void addToolBar();
  void loadRoot();
  void showListing(const ZelvarDirList& dirs, const ZelvarFileList& files, bool finished);

  ZVEmptyView::Ptr makeEmptyView() override;
  void checkToolBarEnabled() override { refreshSelectItems(); }
  ListViewClass cellClass() const override;
  std::shared_ptr<ZVCollectionViewFlowLayout> makeLayout() const override;
  void didSelectItemAtIndexPath(ui::CollectionView& list, ui::IndexPath path) override;

  const ui::Weak<ZVShareDocChooseProtocol> shareDelegate_;
  ZelvarDirPtr currentDir_;
  std::shared_ptr<ZVUploadToolBar> toolBar_;
};
