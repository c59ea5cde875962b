#include "platform/ui/pages/Question.h"

namespace ui {

void Question::ask(std::function<void()> confirmed, ViewController* over) const {
  const auto dialog =
      Alert::make(title, message, form == alert ? AlertStyle::alert : AlertStyle::sheet);
  dialog->addCancel(QStringLiteral("取消"));
  dialog->addButton(button, form == warning ? AlertButton::destructive : AlertButton::normal,
                    std::move(confirmed));
  dialog->show(over);
}

}  // namespace ui
