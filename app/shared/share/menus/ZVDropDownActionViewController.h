#pragma once

#include "app/shared/share/ZVDropDownAction.h"
#include "app/shared/share/menus/ZVShareBaseViewController.h"

/// The menu of one list item: its name, the share entrances, and those of the list's actions that
/// suit it. ZVDropDownAction shows it. Main thread.
class ZVDropDownActionViewController final : public ZVShareBaseViewController {
 public:
  struct Setup {
    ZelvarItemPtr operateItem;
    ZVDropDownAction::Blocks blockDict;
    bool disableShare = false;
    /// Used when there is no item.
    ZelvarItemList shareItems;
    ZVDropDownAction::Completion completion;
  };

  explicit ZVDropDownActionViewController(Setup setup);

 private:
  double buildPanel(ui::View& panel) override;
  void didCancel() override;

  // Both return their lower edge.
  double addTitle(ui::View& panel) const;
  double addShareStrip(ui::View& panel, double y);
  void showActions();
  void executeOperation(int key);
  void requestStarStatus();

  const Setup setup_;
  std::shared_ptr<IconStrip> actionStrip_;
};
