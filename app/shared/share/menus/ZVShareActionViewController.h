#pragma once

#include "app/shared/share/menus/ZVShareBaseViewController.h"

/// The share sheet: the partners' apps in one row, the other entrances in a second. ZVShareManager
/// shows it. Main thread.
class ZVShareActionViewController final : public ZVShareBaseViewController {
 public:
  ZVShareActionViewController(ZelvarItemList items, Completion completion)
      : ZVShareBaseViewController(std::move(items), std::move(completion)) {}

 private:
  double buildPanel(ui::View& panel) override;
  void didFirstAppear() override;
};
