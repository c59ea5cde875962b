#pragma once

#include "platform/ui/pages/NavigationController.h"

/// Steps from one page to the next and back. A page that another one covers takes none: neither a
/// double tap nor a late answer moves what the user has gone on to. Main thread.
namespace ui {

/// On top of its stack, or inside the page that is. False from the moment when another page begins
/// to cover it, though it keeps its keyboard for a while longer.
bool isOnTop(const ViewController& page);

/// `from` may be a stack itself.
void push(ViewController& from, PagePtr page);
/// push<Page>(*this, ...) makes the page as well.
template <class Page, class... Arguments>
void push(ViewController& from, Arguments&&... arguments) {
  push(from, std::make_shared<Page>(std::forward<Arguments>(arguments)...));
}
void pop(ViewController& page);

/// Back to the last page of this class, if there is one.
template <class Page>
void popTo(const ViewController& from) {
  if (!isOnTop(from)) return;
  NavigationController& stack = *from.navigationController();
  for (const PagePtr& page : stack.pages()) {
    if (!dynamic_cast<Page*>(page.get())) continue;
    stack.popTo(page.get(), !stack.topPage()->isAnimating());
    return;
  }
}

}  // namespace ui
