#include "app/features/lock/Pages.h"

#include "app/shared/views/transitions/CloudTransition.h"
#include "platform/ui/pages/Alert.h"
#include "platform/ui/view/Fonts.h"

namespace lock {

void showAlert(ui::ViewController& over, const QString& text, std::function<void()> then) {
  const auto alert = ui::Alert::make(text);
  alert->addCancel("确定", std::move(then));
  alert->show(&over);
}

void showFinalAlert(ui::ViewController& over, const QString& text, std::function<void()> then) {
  const auto alert = ui::Alert::make(text);
  alert->addCancel("确定");
  alert->setGone([then = std::move(then)](int) { then(); });
  alert->show(&over);
}

std::shared_ptr<ui::Button> makeForgetButton(std::function<void()> action) {
  auto button = std::make_shared<ui::Button>(
      "忘记密码", [action = std::move(action)](ui::Control&) { action(); });
  button->setFont(ui::boldFont(16));
  button->setTitleColor(QColor(48, 145, 242));
  button->setTitleColor(QColor(48, 145, 242, 128), ui::ButtonState::highlighted);
  return button;
}

std::shared_ptr<ui::TableView> addGroupedTable(ui::ViewController& page) {
  const ui::ViewPtr& view = page.view();
  auto table = view->add(std::make_shared<ui::TableView>(ui::TableStyle::grouped, view->bounds()));
  table->setResizing(ui::kFills);
  table->setBackgroundColor(view->backgroundColor());
  return table;
}

void push(ui::ViewController& from, ui::PagePtr page) {
  displayViewController(from, page, CloudTransitionStyle::push, !from.isAnimating());
}

void pop(ui::ViewController& page) {
  ui::NavigationController* const stack = page.navigationController();
  if (stack && stack->topPage() == &page) stack->pop(!page.isAnimating());
}

}  // namespace lock
