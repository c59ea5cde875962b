#include "app/shell/prompts/OwnQuestion.h"

#include "app/shell/ShownPage.h"
#include "app/shell/overlay/ZVOverlayManager.h"
#include "platform/ui/pages/TopPage.h"
#include "platform/ui/view/Screen.h"

bool OwnQuestion::mayCome() {
  const ui::ViewController* const page = shell::lastPushedViewController();
  return page && !ui::presentedOver(*page) && !ui::Screen::main().focus() &&
         !ZVOverlayManager::sharedInstance()->isOverlayWindowShowing();
}

void OwnQuestion::ask(std::function<void()> show) {
  wait_.cancel();
  if (mayCome()) return show();
  wait_.once(1, [this, show = std::move(show)] { ask(show); });
}
