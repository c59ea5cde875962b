#include "platform/ui/view/Screen.h"

#include <algorithm>
#include <cmath>

#include "base/Process.h"
#include "platform/ui/motion/FrameClock.h"
#include "platform/ui/pages/ViewController.h"
#include "platform/ui/text/KeyTarget.h"
#include "platform/ui/text/TextInput.h"
#include "platform/ui/touch/TouchRouter.h"
#include "platform/ui/view/FrameScaler.h"
#include "platform/ui/view/PaintArea.h"
#include "platform/ui/view/Window.h"

namespace ui {
namespace {

double wholeScale(double displayScale) {
  return displayScale == 1 ? 1 : std::max(std::ceil(displayScale), 2.0);
}

}  // namespace

Screen::Screen() : touches_(std::make_unique<TouchRouter>(*this)) {
  FrameClock::shared().setFrameEnd([this] { frameEnd(); });
}
Screen::~Screen() {
  host_ = nullptr;
  touches_.reset();
  // The process has died: its pages get no chance to save anything as they disappear.
  const std::function<void(View&)> silence = [&](View& view) {
    view.controller_ = nullptr;
    for (const ViewPtr& child : view.children()) silence(*child);
  };
  for (const auto& window : windows_) silence(*window);
  while (!windows_.empty()) windows_.pop_back();
}

Screen& Screen::main() {
  return *base::shared<Screen>();
}

void Screen::configure(QSizeF size, double displayScale) {
  size_ = size;
  scale_ = wholeScale(displayScale);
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

bool Screen::hidesStatusBar() const {
  const View* const view = viewAt({size_.width() / 2, statusBarHeight() / 2});
  const ViewController* const page = view ? view->nearestController() : nullptr;
  return page && page->hidesStatusBar();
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
  touches_->frameEnds();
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
  paint(painter, part, scale_);
}

void Screen::paint(QPainter& painter, const QRectF& part, double scale) {
  painter.save();
  painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
  painter.scale(scale, scale);
  painter.setClipRect(part, Qt::IntersectClip);
  if (std::ranges::none_of(windows_,
                           [&](const auto& window) { return PaintArea::hides(*window, part); }))
    painter.fillRect(part, Qt::black);
  PaintArea area{painter, QPointF(), part, scale, QTransform()};
  for (const auto& window : windows_) window->paintTree(area);
  painter.restore();
}

QImage Screen::picture() {
  return picture(scale_);
}

QImage Screen::picture(double displayScale) {
  layoutNow();
  const double scale = wholeScale(displayScale);
  FrameScaler frame((size_ * scale).toSize(), (size_ * displayScale).toSize());
  QPainter painter(&frame.canvas());
  paint(painter, bounds(), scale);
  painter.end();
  frame.update(frame.canvas().rect());
  return frame.output();
}

void Screen::endEditing() {
  if (TextInput* input = TextInput::current()) return input->resignFocus();
  KeyTarget* target = KeyTarget::current();
  if (!target) return;
  if (host_) host_->endComposition();
  focus_.reset();
  target->updateCaret();
  if (host_) host_->focusChanged();
}

}  // namespace ui
