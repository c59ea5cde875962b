#include "app/shared/views/transitions/CloudTransition.h"

#include "app/shared/views/PageValues.h"
#include "app/shared/views/transitions/FlipTransition.h"
#include "base/Process.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/TabBarController.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Window.h"

using Style = CloudTransitionStyle;
using ui::NavigationController;
using ui::PagePtr;
using ui::ViewController;

namespace {

constexpr double kFlipReplaceSeconds = 0.5;
constexpr double kFlipPushSeconds = 0.75;

void complete(const TransitionCompletion& completion) {
  if (completion) completion();
}

/// The page's stack, or the page itself when it has none.
ViewController& stackOrSelf(ViewController& page) {
  NavigationController* const stack = page.navigationController();
  return stack ? *stack : page;
}

/// The tabs of the main frame present for their children.
ViewController& orMainFrame(ViewController& page) {
  return dynamic_cast<ui::TabBarController*>(page.parent()) ? *page.parent() : page;
}

/// Who presented the page or its container; else what its stack presents.
ViewController* presenterOf(ViewController& page) {
  for (ViewController* each = &page; each; each = each->parent()) {
    if (each->presenting()) return each->presenting();
  }
  NavigationController* const stack = page.navigationController();
  return stack ? stack->presented() : nullptr;
}

NavigationController* rootStack(ViewController& page) {
  const ui::Window* const window = page.view()->window();
  return window ? dynamic_cast<NavigationController*>(window->rootController().get()) : nullptr;
}

ui::ViewPtr snapshotOf(ViewController& page) {
  const auto snapshot = std::make_shared<ui::ImageView>(stackOrSelf(page).view()->picture());
  snapshot->setResizing(ui::kFills);
  return snapshot;
}

/// Onto the outermost container, so that it also covers the bars.
void cover(ViewController& page, const ui::ViewPtr& snapshot) {
  ViewController* outermost = &page;
  while (outermost->parent()) outermost = outermost->parent();
  outermost->view()->add(snapshot);
}

void push(NavigationController* stack, const PagePtr& page, bool animated,
          const TransitionCompletion& completion) {
  if (!stack) return;
  stack->push(page, animated);
  complete(completion);
}

/// A link presents its page in a stack of its own, and gives it no style.
void pop(NavigationController* stack, bool animated, const TransitionCompletion& completion) {
  if (!stack) return;
  if (stack->pages().size() < 2) return stack->leave(animated, completion);
  stack->pop(animated);
  complete(completion);
}

void flipPush(NavigationController* stack, const PagePtr& page, FlipSide side,
              const TransitionCompletion& completion) {
  if (!stack) return;
  flipView(*stack->view(), side, kFlipPushSeconds, [&] { stack->push(page, false); });
  complete(completion);
}

void flipReplace(ViewController& from, const PagePtr& stack) {
  ViewController* leaving = &from;
  while (dynamic_cast<NavigationController*>(leaving->parent())) leaving = leaving->parent();
  ViewController* const container = leaving->parent();
  if (!container) return;
  flipView(*container->view(), FlipSide::left, kFlipReplaceSeconds, [&] {
    const ui::ViewPtr old = leaving->view();
    container->addChild(stack);
    stack->view()->setFrame(old->frame());
    if (old->parent()) old->parent()->insertAbove(stack->view(), old.get());
    old->removeFromParent();
  });
}

void replacePresented(ViewController& from, const PagePtr& stack, bool animated,
                      const TransitionCompletion& completion) {
  ViewController* const found = presenterOf(from);
  if (!found) return;
  const PagePtr presenter = ui::strong(found);
  const ui::ViewPtr snapshot = snapshotOf(from);
  presenter->dismiss(false, [=] {
    cover(*presenter, snapshot);
    orMainFrame(*presenter).present(stack, animated, [=] {
      snapshot->removeFromParent();
      complete(completion);
    });
  });
}

}  // namespace

void displayViewController(ViewController& from, const PagePtr& page, Style style, bool animated,
                           const TransitionCompletion& completion) {
  if (!page) return;
  setCloudTransitionStyle(*page, style);
  NavigationController* const stack = from.navigationController();
  const auto inOwnStack = [&] { return std::make_shared<NavigationController>(page); };
  switch (style) {
    case Style::push:
    case Style::plainPush:
      return push(stack, page, animated, completion);
    case Style::present:
      return orMainFrame(stackOrSelf(from)).present(inOwnStack(), animated, completion);
    case Style::flipReplace:
      return flipReplace(from, inOwnStack());
    case Style::flipFromLeft:
      return flipPush(stack, page, FlipSide::left, completion);
    case Style::flipFromRight:
      return flipPush(stack, page, FlipSide::right, completion);
    case Style::replacePresented:
      return replacePresented(from, inOwnStack(), animated, completion);
    case Style::pushOnRoot:
      return push(rootStack(from), page, animated, completion);
  }
}

void hideViewControllerAnimated(ViewController& page, bool animated,
                                const TransitionCompletion& completion) {
  NavigationController* const stack = page.navigationController();
  ViewController& top = stack && stack->topPage() ? *stack->topPage() : page;
  hideViewControllerAnimated(page, animated, getCloudTransitionStyle(top), completion);
}

void hideViewControllerAnimated(ViewController& page, bool animated, Style style,
                                const TransitionCompletion& completion) {
  NavigationController* const stack = page.navigationController();
  if (!stack) return page.dismiss(animated, completion);
  switch (style) {
    case Style::push:
    case Style::plainPush:
    case Style::flipFromLeft:
    case Style::flipFromRight:
      return pop(stack, animated, completion);
    case Style::present:
    case Style::replacePresented:
      return (&orMainFrame(*stack) == stack ? *stack : page).dismiss(animated, completion);
    case Style::pushOnRoot:
      return pop(rootStack(page), animated, completion);
    case Style::flipReplace:
      return;
  }
}

void dismissWithPresentingAnimated(ViewController& page, bool animated,
                                   const TransitionCompletion& completion) {
  const PagePtr presenter = ui::strong(presenterOf(page));
  if (!presenter) return;
  const ui::ViewPtr snapshot = animated ? snapshotOf(page) : std::make_shared<ui::View>();
  cover(*presenter, snapshot);
  page.dismiss(false, completion);
  presenter->dismiss(animated, [snapshot] { snapshot->removeFromParent(); });
}

void removeViewControllerFromStack(ViewController& page) {
  NavigationController* const stack = page.navigationController();
  if (!stack) return;
  std::vector<PagePtr> pages = stack->pages();
  std::erase(pages, ui::strong(&page));
  stack->setPages(std::move(pages), false);
}

void displayInWindow(const PagePtr& page, ui::Window& window, bool showNavBar) {
  const auto stack = std::make_shared<NavigationController>(page);
  stack->setBarHidden(!showNavBar, false);
  window.setRootController(stack);
  window.makeKeyAndVisible();
}

NavigationController* getDisplayNavigationController(const ViewController& page) {
  return page.navigationController();
}

Style getCloudTransitionStyle(ViewController& page) {
  return (*base::shared<PageValues<Style>>())[page];
}

void setCloudTransitionStyle(ViewController& page, Style style) {
  (*base::shared<PageValues<Style>>())[page] = style;
}

ui::Image views::screenshot(ViewController& page) {
  return page.view()->picture(1);
}
