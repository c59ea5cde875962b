#pragma once

#include "app/shared/actions/ZVUIAddFolderAction.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/ui/lists/CollectionView.h"
#include "platform/ui/pages/Keys.h"
#include "platform/ui/pages/NavigationItem.h"
#include "platform/ui/pages/ViewController.h"

namespace ui {
class Label;
}

/// The add sheet. It drops down over the whole window from a plus button and offers photos, videos,
/// a note and a folder, under the day's upload allowance. There is one at a time, which holds
/// itself until it has closed. Main thread.
///
///   ZVUploadActionViewController::showFromView(*plusItem.view(), openFolder)->setCurrentDir(dir);
class ZVUploadActionViewController final : public ui::ViewController,
                                           public ui::Popup,
                                           public ui::CollectionDataSource,
                                           public ui::CollectionDelegate {
 public:
  /// Called by the folder item alone. The caller opens the new folder.
  using Completion = ZVUIAddFolderAction::Completion;

  /// A close button takes the place of the anchor, which is on screen.
  static std::shared_ptr<ZVUploadActionViewController> showFromView(ui::View& anchor,
                                                                    Completion completion = {});
  /// The plus button of a main tab. A folder that is made with it opens in the Files tab.
  static std::shared_ptr<ui::BarItem> plusItemOf(ui::ViewController& tab);

  /// Where uploads and a new folder go; the user's root when none is set.
  void setCurrentDir(ZelvarDirPtr dir) { currentDir_ = std::move(dir); }
  /// Calls the completion once the sheet has closed. Only the first call counts.
  void dismissWithCompletion(std::function<void()> completion);
  void dismissPopup() override { dismissWithCompletion({}); }

  void viewDidLoad() override;
  void viewDidAppear(bool animated) override;

 private:
  struct ZVUploadActionItem;
  static const ZVUploadActionItem kActionItems[];

  void setupContentView();
  void refreshAllowance();
  void updateMaxFlow(int64_t maximum, int64_t uploaded);
  void animateOpen(bool isOpen, ui::Finished finished = {});

  ZelvarDirPtr currentDir() const;
  /// That of the selected tab; null when there is none.
  ui::NavigationController* nowNavigationController() const;
  void addPhotos();
  void addVideos();
  void addNote();
  void addFolder();

  int numberOfItemsInSection(ui::CollectionView&, int section) override;
  ui::CellPtr cellForItemAtIndexPath(ui::CollectionView& grid, ui::IndexPath path) override;
  void didSelectItemAtIndexPath(ui::CollectionView&, ui::IndexPath path) override;

  ZelvarDirPtr currentDir_;
  Completion completionBlock_;
  ui::Weak<ui::View> refView_;
  size_t newPhotoCount_ = 0;
  bool isClosing_ = false;
  ui::ViewPtr backgroundView_;
  /// The allowance line and the grid, which slide together.
  ui::ViewPtr panel_;
  std::shared_ptr<ui::Label> tipsLabel_;
  ui::ViewPtr closeButton_;
  platform::Observer observer_{this};
};
