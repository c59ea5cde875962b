#include "platform/ui/pages/Steps.h"

namespace ui {

bool isOnTop(const ViewController& page) {
  const NavigationController* const stack = page.navigationController();
  const ViewController* outer = &page;
  while (stack && outer && outer != stack->topPage()) outer = outer->parent();
  return stack && outer;
}

void push(ViewController& from, PagePtr page) {
  auto* stack = dynamic_cast<NavigationController*>(&from);
  if (!stack && isOnTop(from)) stack = from.navigationController();
  // An animated push would be dropped while the last one is still moving.
  if (stack) stack->push(std::move(page), !stack->topPage() || !stack->topPage()->isAnimating());
}

void pop(ViewController& page) {
  if (isOnTop(page)) page.navigationController()->pop(!page.isAnimating());
}

}  // namespace ui
