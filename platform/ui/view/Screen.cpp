#include "platform/ui/view/Screen.h"

#include <algorithm>

#include "base/Process.h"
#include "platform/ui/motion/FrameClock.h"
#include "platform/ui/pages/ViewController.h"
#include "platform/ui/touch/TouchRouter.h"
#include "platform/ui/view/PaintArea.h"
#include "platform/ui/view/Window.h"

namespace ui {

Screen::Screen() : touches_(std::make_unique<TouchRouter>(*this)) {
  FrameClock::shared().setFrameEnd([this] { frameEnd(); });
}
Screen::~Screen() {
  host_ = nullptr;
  touches_.reset();
  while (!windows_.empty()) windows_.pop_back();
}

Screen& Screen::main() {
  return *base::shared<Screen>();
}

void Screen::configure(QSizeF size, double scale) {
  size_ = size;
  scale_ = scale;
  for (const auto& window : windows_) window->setFrame(bounds());
  addDirty(bounds());
  requestFrame();
}

void Screen::setHost(Host* host) {
  host_ = host;
  addDirty(bounds());
  requestFrame();
}

Window* Screen::keyWindow() const {
  return key_.lock().get();
}

View* Screen::focus() const {
  return focus_.lock().get();
}

void Screen::show(const std::shared_ptr<Window>& window) {
  std::erase(windows_, window);
  windows_.push_back(window);
  sort();
  addDirty(window->extent());
  requestFrame();
}

void Screen::hide(Window* window) {
  const auto kept = strong(window);
  addDirty(window->extent());
  std::erase(windows_, kept);
  if (key_.lock() == kept) key_.reset();
  requestFrame();
}

void Screen::sort() {
  std::stable_sort(windows_.begin(), windows_.end(),
                   [](const auto& a, const auto& b) { return a->level() < b->level(); });
}

View* Screen::viewAt(QPointF point) const {
  for (auto window = windows_.rbegin(); window != windows_.rend(); ++window) {
    if (View* view = (*window)->hitTest((*window)->fromScreen(point))) return view;
  }
  return nullptr;
}

void Screen::requestFrame() {
  FrameClock::shared().request();
}

void Screen::layoutNow() {
  const auto windows = windows_;
  for (const auto& window : windows) window->layoutNow();
}

void Screen::warnOfMemory() {
  const std::function<void(const PagePtr&)> warn = [&](const PagePtr& page) {
    if (!page) return;
    page->didReceiveMemoryWarning();
    const auto children = page->children();
    for (const PagePtr& child : children) warn(child);
    if (ViewController* presented = page->presented()) warn(strong(presented));
  };
  const auto windows = windows_;
  for (const auto& window : windows) warn(window->rootController());
}

void Screen::frameEnd() {
  layoutNow();
  for (const auto& weak : std::exchange(changed_, {})) {
    const auto view = weak.lock();
    if (!view || !view->window_) continue;
    view->dirty_ = false;
    const QRectF extent = view->extent();
    addDirty(view->parent() ? view->parent()->convert(extent, nullptr) : extent);
  }
  const QRectF part = std::exchange(dirty_, QRectF()) & bounds();
  if (host_ && !part.isEmpty()) host_->needsPaint(part);
}

void Screen::paint(QPainter& painter, const QRectF& part) {
  painter.save();
  painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
  painter.scale(scale_, scale_);
  painter.setClipRect(part, Qt::IntersectClip);
  painter.fillRect(part, Qt::black);
  PaintArea area{painter, QPointF(), part, scale_, QTransform()};
  for (const auto& window : windows_) window->paintTree(area);
  painter.restore();
}

QImage Screen::picture() {
  layoutNow();
  QImage image((size_ * scale_).toSize(), QImage::Format_RGB32);
  QPainter painter(&image);
  paint(painter, bounds());
  return image;
}

}  // namespace ui
