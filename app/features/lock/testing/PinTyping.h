#pragma once

#include "platform/ui/driver/Driver.h"

namespace lock::testing {

/// Taps the digits, and returns at once after the last.
inline void tapDigits(const ui::Driver& driver, const QString& digits) {
  for (const QChar digit : digits) driver.tap(QString(digit));
}

/// Waits until the keypad takes digits again, then taps them.
inline void typePin(const ui::Driver& driver, const QString& pin) {
  driver.wait(1.1);
  tapDigits(driver, pin);
}

}  // namespace lock::testing
