#pragma once

#include "platform/ui/controls/Button.h"

namespace lock {

inline constexpr double kForgetButtonWidth = 140;
std::shared_ptr<ui::Button> makeForgetButton(std::function<void()> action);

}  // namespace lock
