#pragma once

#include "app/features/sharedfolders/SharedListViewController.h"
#include "app/routes/ZVSchemeHandlerDelegate.h"

/// The list of the user's shared folders. Given items of the user's own cloud, it asks for the
/// shared folder that gets their copies. Main thread.
class ZVShareDocGroupsViewController final : public SharedListViewController,
                                             public ZVSchemeHandlerDelegate {
 public:
  /// Makes the routes to shared folders lead here.
  static void addRoutes();
  static ui::PagePtr viewControllerWithUserInfos(const QVariantMap& params);
  /// Of an invitation link: joins the shared folder when the user agrees, then shows the list over
  /// the page that is on top by then.
  static void askToJoin(const QVariantMap& params, ui::ViewController* (*topPage)());
  /// The lowest one of the stack; null when there is none.
  static ZVShareDocGroupsViewController* findIn(const ui::NavigationController& stack);

  explicit ZVShareDocGroupsViewController(sharedfolders::OwnItems toShare = {});

  void beginLoadData(bool refresh) override;
  void viewDidLoad() override;
  void viewWillDisappear(bool animated) override;
  /// The folder's own page, which copies the items in that wait for a folder.
  ui::PagePtr pageOf(const ZelvarDirPtr& dir);

 private:
  CloudLists shownLists() const override { return {.kinds = CloudLists::sharedFolders}; }
  void didSelectAction() override;
  void didSelectItem(ui::IndexPath path) override;
  ui::CellPtr cellForItemAtIndexPath(ui::CollectionView& list, ui::IndexPath path) override;

  static void join(const QVariantMap& params, ui::ViewController* (*topPage)());
  void askToShareInto(const ZelvarDirPtr& dir);

  /// Empty once a folder has been opened.
  sharedfolders::OwnItems toShare_;
  platform::Observer observer_{this};
};
