#include "platform/ui/view/Window.h"

#include "platform/ui/pages/ViewController.h"
#include "platform/ui/view/Screen.h"

namespace ui {
namespace {

/// What the pages inside a container present lies in the window, and would outlast the container.
void dismissInnerPresentations(const ViewController& page) {
  if (const auto above = strong(page.presented())) dismissInnerPresentations(*above);
  for (const auto children = page.children(); const PagePtr& child : children) {
    dismissInnerPresentations(*child);
    if (child->presented()) child->dismiss(false);
  }
}

}  // namespace

Window::Window(const QRectF& frame) : View(frame.isEmpty() ? Screen::main().bounds() : frame) {
  View::setHidden(true);
}

Window::~Window() {
  if (root_ && root_->isViewLoaded()) root_->view()->removeFromParent();
}

void Window::setLevel(WindowLevel level) {
  level_ = level;
  Screen::main().sort();
  setNeedsDisplay();
}

void Window::setHidden(bool hidden) {
  if (hidden == isHidden()) return;
  const auto self = strong(this);
  if (hidden) {
    Screen::main().hide(this);
    View::setHidden(true);
    announceWindow(nullptr);
  } else {
    View::setHidden(false);
    announceWindow(this);
    Screen::main().show(self);
    setNeedsLayout();
  }
}

void Window::makeKeyAndVisible() {
  const auto self = strong(this);
  if (isHidden()) {
    setHidden(false);
  } else {
    Screen::main().show(self);
  }
  Screen::main().key_ = self;
}

bool Window::isKey() const {
  return Screen::main().keyWindow() == this;
}

void Window::setRootController(std::shared_ptr<ViewController> root) {
  if (root == root_) return;
  const auto replace = [this, root] {
    if (root_ && root_->isViewLoaded()) root_->view()->removeFromParent();
    // Pages that were still sliding out.
    for (const auto views = children(); const ViewPtr& view : views) {
      if (view->controller_ && view->controller_->isBeingDismissed()) view->removeFromParent();
    }
    root_ = root;
    if (!root_) return;
    const ViewPtr view = root_->view();
    view->setFrame(bounds());
    view->setResizing(kFills);
    root_->setBarInsets(QMarginsF(0, Screen::main().statusBarHeight(), 0, 0));
    insert(view, 0);
  };
  if (root_) dismissInnerPresentations(*root_);
  if (root_ && root_->presented()) {
    root_->dismiss(false, weakly(replace));
  } else {
    replace();
  }
}

void Window::layout() {
  if (root_ && root_->isViewLoaded() && root_->view()->parent() == this) {
    root_->view()->setFrame(bounds());
  }
}

}  // namespace ui
