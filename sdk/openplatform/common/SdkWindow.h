#pragma once

#include "platform/ui/Object.h"
#include "platform/ui/view/Window.h"

/// A window of the SDK's own over the app, while it is open. Main thread.
class SdkWindow {
 public:
  ~SdkWindow() { close(); }

  void open(std::shared_ptr<ui::ViewController> root, const QRectF& frame = {});
  /// Gives the keyboard back to the window that had it, unless that has been hidden meanwhile or
  /// another has taken it. The result, null when none was open, has to outlive the running call of
  /// its page.
  std::shared_ptr<ui::Window> close();

  explicit operator bool() const { return window_ != nullptr; }
  ui::Window* operator->() const { return window_.get(); }
  const std::shared_ptr<ui::Window>& shared() const { return window_; }

 private:
  std::shared_ptr<ui::Window> window_;
  ui::Weak<ui::Window> keyWindow_;
};
