#pragma once

#include <variant>
#include <vector>

#include "platform/ui/driver/Driver.h"

namespace failures {

/// Takes the place of what the field holds.
struct Typed {
  QString text;
};
/// A tap, or a text.
using Step = std::variant<ui::Target, Typed>;
using Steps = std::vector<Step>;

inline constexpr double kStepSeconds = 2;

/// The icons of a row's menu lie in a strip that may be wider than the screen.
inline void bringIntoSight(const ui::Driver& driver, const ui::Target& target) {
  if (driver.sees(target) || !driver.sees("取消")) return;
  const double strip = driver.frameOf("取消").top() - 60;
  driver.drag({340, strip}, {10, strip}, 0.2);
  driver.wait(kStepSeconds);
}

/// One after the other, as a person does who looks before each.
inline void take(const ui::Driver& driver, const Steps& steps) {
  for (const Step& step : steps) {
    driver.wait(kStepSeconds);
    if (const auto* const text = std::get_if<Typed>(&step)) {
      driver.erase(40);
      driver.type(text->text);
    } else {
      bringIntoSight(driver, std::get<ui::Target>(step));
      driver.tap(std::get<ui::Target>(step));
    }
  }
}

}  // namespace failures
