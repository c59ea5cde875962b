#pragma once

#include "platform/ui/pages/ViewController.h"

/// The alerts of both locks, with one button "确定". Main thread.
namespace lock {

/// `then` runs after a press on the button.
void showAlert(ui::ViewController& over, const QString& text, std::function<void()> then = {});
/// `then` runs however the alert goes away.
void showFinalAlert(ui::ViewController& over, const QString& text, std::function<void()> then);

}  // namespace lock
