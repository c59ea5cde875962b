#include "app/features/lock/ForgetButton.h"

#include "platform/ui/view/Fonts.h"

namespace lock {

std::shared_ptr<ui::Button> makeForgetButton(std::function<void()> action) {
  auto button = std::make_shared<ui::Button>(
      "忘记密码", [action = std::move(action)](ui::Control&) { action(); });
  button->setFont(ui::boldFont(16));
  button->setTitleColor(QColor(48, 145, 242));
  button->setTitleColor(QColor(48, 145, 242, 128), ui::ButtonState::highlighted);
  return button;
}

}  // namespace lock
