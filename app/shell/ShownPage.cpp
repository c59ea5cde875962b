#include "app/shell/ShownPage.h"

#include "app/common/LogModules.h"
#include "app/common/NotificationNames.h"
#include "app/common/ZVNotification.h"
#include "app/shared/views/bars/ZVCustomNavigationBar.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/ui/pages/Alert.h"
#include "platform/ui/pages/BarItem.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/NavigationItem.h"
#include "platform/ui/pages/TopPage.h"
#include "platform/ui/view/Screen.h"

namespace shell {
namespace {

/// Pages show it once their view has loaded. Most expect a back button, which a modal one has not.
bool hasWayOut(ui::ViewController& page) {
  const auto* const linkPage = dynamic_cast<const ZVSchemeHandlerDelegate*>(&page);
  const auto hasButton = linkPage ? linkPage->hasDismissButton() : std::nullopt;
  return page.view() && hasButton.value_or(!page.navigationItem()->leftItems().empty());
}

void presentInOwnStack(const ui::PagePtr& page, ui::ViewController& top) {
  const auto stack =
      std::make_shared<ui::NavigationController>(page, std::make_shared<ZVCustomNavigationBar>());
  if (!hasWayOut(*page)) {
    const auto close = stack->weakly([&shown = *stack](ui::BarItem&) { shown.leave(false); });
    page->navigationItem()->setLeftItem(ui::BarItem::text("关闭", close));
  }
  top.present(stack, true);
}

void show(const ui::PagePtr& page, ZVTransitionType transition) {
  ui::ViewController* const top = topViewController();
  if (!top) return;
  platform::logInfo(kModuleNone, "OpenURL VC:" + QString::fromStdString(top->className()));
  // Pages push and present by their stack, so none is shown without one.
  ui::NavigationController* const stack = top->navigationController();
  if (transition == ZVTransitionType::modal || !stack) return presentInOwnStack(page, *top);

  const bool animated = transition != ZVTransitionType::pushWithoutAnimation;
  // An animated push would be dropped while the last one is still moving.
  stack->push(page, animated && !stack->topPage()->isAnimating());
}

}  // namespace

ui::ViewController* rootViewController() {
  for (const auto& window : ui::Screen::main().windows()) {
    if (window->level() == ui::WindowLevel::normal && window->rootController()) {
      return window->rootController().get();
    }
  }
  platform::logError(kModuleNone, "OpenURL Could not find a root view controller.");
  return nullptr;
}

ui::ViewController* lastPushedViewController() {
  ui::ViewController* const root = rootViewController();
  return root ? &ui::innermostPage(*root) : nullptr;
}

ui::ViewController* topViewController() {
  ui::ViewController* page = lastPushedViewController();
  while (page) {
    ui::ViewController* const above = ui::presentedOver(*page);
    // What a page presents while it slides out is nobody's afterwards, and outlives a sign-out.
    if (!above || above->isBeingDismissed() || dynamic_cast<ui::Alert*>(above)) break;
    page = &ui::innermostPage(*above);
  }
  return page;
}

bool openPage(const ui::PagePtr& page, ZVTransitionType transition) {
  ZVNotification::postNotificationName(kZVWillOpenUrlPage, nullptr);
  page->setHidesBottomBarWhenPushed(true);
  if (!topViewController()) return false;
  platform::Queue::main().async([page, transition, scene = ui::strong(rootViewController())] {
    // The user's page must not come up over the login scene.
    if (rootViewController() == scene.get()) show(page, transition);
  });
  return true;
}

}  // namespace shell
