#include "sdk/openplatform/common/SdkWindow.h"

#include "platform/ui/view/Screen.h"

void SdkWindow::open(std::shared_ptr<ui::ViewController> root, const QRectF& frame) {
  keyWindow_ = ui::Screen::main().keyWindow();
  window_ = std::make_shared<ui::Window>(frame);
  window_->setRootController(std::move(root));
  window_->makeKeyAndVisible();
}

std::shared_ptr<ui::Window> SdkWindow::close() {
  auto window = std::exchange(window_, nullptr);
  if (!window) return nullptr;
  const bool wasKey = window->isKey();
  window->setHidden(true);
  const auto before = keyWindow_.lock();
  if (wasKey && before && !before->isHidden()) before->makeKeyAndVisible();
  return window;
}
