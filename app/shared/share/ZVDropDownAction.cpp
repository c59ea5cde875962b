#include "app/shared/share/ZVDropDownAction.h"

#include "app/shared/share/menus/ZVDropDownActionViewController.h"
#include "app/shared/views/Autorotate.h"
#include "base/Process.h"

ZVDropDownAction& ZVDropDownAction::actionWithBlockDict(Blocks blocks) {
  ZVDropDownAction& action = *base::shared<ZVDropDownAction>();
  action.blockDict_ = std::move(blocks);
  return action.setDisableShare(false).setShareItems({});
}

ZVDropDownAction& ZVDropDownAction::setDisableShare(bool disable) {
  disableShare_ = disable;
  return *this;
}

ZVDropDownAction& ZVDropDownAction::setShareItems(ZelvarItemList items) {
  shareItems_ = std::move(items);
  return *this;
}

void ZVDropDownAction::showActionFromController(ui::ViewController* controller, ZelvarItemPtr item,
                                                Completion complete) {
  // The blocks go to the menu, so that nothing they hold outlives it.
  ZVDropDownActionViewController::Setup setup{.operateItem = std::move(item),
                                              .blockDict = std::exchange(blockDict_, {}),
                                              .disableShare = disableShare_,
                                              .shareItems = std::exchange(shareItems_, {}),
                                              .completion = complete};
  if (const auto held = actionViewController_) {
    if (held->isOnScreen()) return complete ? complete(false, kNone) : void();
    held->dismissSelf();
  }
  actionViewController_ = std::make_shared<ZVDropDownActionViewController>(std::move(setup));
  actionViewController_->setRemoved([this] { actionViewController_ = nullptr; });
  if (controller &&
      views::supportedInterfaceOrientations(*controller) != views::kOrientationPortrait) {
    actionViewController_->showInPage(*controller);
  } else {
    actionViewController_->showInKeyWindow();
  }
}
