#pragma once

#include "platform/ui/controls/Button.h"
#include "platform/ui/lists/TableView.h"
#include "platform/ui/pages/NavigationController.h"

/// What the pages of both locks share. Main thread.
namespace lock {

/// The message is the title, over one button "确定". `then` runs after a press on it.
void showAlert(ui::ViewController& over, const QString& text, std::function<void()> then = {});
/// The same, but `then` runs however the alert goes away.
void showFinalAlert(ui::ViewController& over, const QString& text, std::function<void()> then);

inline constexpr double kForgetButtonWidth = 140;
std::shared_ptr<ui::Button> makeForgetButton(std::function<void()> action);

/// A table over the whole page.
std::shared_ptr<ui::TableView> addGroupedTable(ui::ViewController& page);

void push(ui::ViewController& from, ui::PagePtr page);
/// Does nothing unless the page is on top, so that a late answer moves no other page.
void pop(ui::ViewController& page);

/// Back to the page of this class; false when the stack has none.
template <class Page>
bool popTo(const ui::ViewController& from) {
  ui::NavigationController* const stack = from.navigationController();
  if (!stack) return false;
  for (const ui::PagePtr& page : stack->pages()) {
    if (!dynamic_cast<Page*>(page.get())) continue;
    stack->popTo(page.get(), !stack->topPage()->isAnimating());
    return true;
  }
  return false;
}

}  // namespace lock
