#include "platform/ui/view/View.h"

#include <algorithm>

#include "platform/ui/layout/Constraints.h"
#include "platform/ui/motion/KeyAnimations.h"
#include "platform/ui/pages/ViewController.h"
#include "platform/ui/touch/Gesture.h"
#include "platform/ui/touch/TouchRouter.h"
#include "platform/ui/view/Screen.h"
#include "platform/ui/view/Theme.h"
#include "platform/ui/view/Window.h"

namespace ui {
namespace {

QRectF around(QPointF middle, QSizeF size) {
  return {middle - QPointF(size.width() / 2, size.height() / 2), size};
}

}  // namespace

View::View() = default;
View::View(const QRectF& frame) {
  setFrame(frame);
}

View::~View() {
  for (const auto& gesture : gestures_) gesture->loseView();
  for (const auto& child : children_) {
    child->parent_ = nullptr;
    if (child->window_) child->announceWindow(nullptr);
  }
}

// --- The tree ---

std::vector<ViewPtr>::iterator View::find(const View* child) {
  return std::find_if(children_.begin(), children_.end(),
                      [&](const ViewPtr& other) { return other.get() == child; });
}

void View::place(ViewPtr child, int index) {
  if (!child || child.get() == this || isInside(child.get())) return;
  if (child->parent_ == this) {
    const auto at = find(child.get());
    if (at - children_.begin() < index) --index;
    children_.erase(at);
    index = std::clamp(index, 0, static_cast<int>(children_.size()));
    children_.insert(children_.begin() + index, child);
    child->dirty();
    return;
  }
  child->willMoveToParent(this);
  if (child->parent_) {
    auto& siblings = child->parent_->children_;
    siblings.erase(child->parent_->find(child.get()));
    child->parent_->dirty();
    child->parent_->setNeedsLayout();
  }
  index = std::clamp(index, 0, static_cast<int>(children_.size()));
  child->parent_ = this;
  children_.insert(children_.begin() + index, child);
  if (child->window_ != window_) child->announceWindow(window_);
  child->didMoveToParent();
  if (child->needsLayout_ || child->childNeedsLayout_) child->setNeedsLayout();
  setNeedsLayout();
  child->dirty();
}

void View::insertBelow(ViewPtr child, const View* sibling) {
  const auto at = find(sibling);
  insert(std::move(child), static_cast<int>(at - children_.begin()));
}

void View::insertAbove(ViewPtr child, const View* sibling) {
  const auto at = find(sibling);
  insert(std::move(child), static_cast<int>(at - children_.begin()) + 1);
}

void View::bringToFront(const View* child) {
  if (const auto at = find(child); at != children_.end()) {
    insert(*at, static_cast<int>(children_.size()));
  }
}

void View::sendToBack(const View* child) {
  if (const auto at = find(child); at != children_.end()) insert(*at, 0);
}

void View::removeFromParent() {
  if (!parent_) return;
  const ViewPtr self = strong(this);
  willMoveToParent(nullptr);
  if (!parent_) return;
  View* const parent = parent_;
  parent->dirty();
  if (window_) announceWindow(nullptr);
  const auto at = parent->find(this);
  if (at == parent->children_.end()) return;  // a hook moved it
  parent->children_.erase(at);
  parent_ = nullptr;
  parent->setNeedsLayout();
  didMoveToParent();
}

void View::removeChildren() {
  while (!children_.empty()) children_.back()->removeFromParent();
}

/// Pages hear of it too: one whose view is put into a window by hand appears with it.
void View::announceWindow(Window* window) {
  if (controller_) controller_->viewWillMoveToWindow(window);
  willMoveToWindow(window);
  setWindow(window);
  if (!window) stopAnimations();
  const auto children = children_;
  for (const auto& child : children) {
    if (child->parent_ == this && child->window_ != window) child->announceWindow(window);
  }
  didMoveToWindow();
  if (controller_) controller_->viewDidMoveToWindow();
}

void View::setWindow(Window* window) {
  window_ = window;
  painted_ = QRectF();
  dirty_ = false;
}

bool View::isInside(const View* ancestor) const {
  for (const View* view = this; view; view = view->parent_) {
    if (view == ancestor) return true;
  }
  return false;
}

View* View::findTag(int tag) {
  if (tag_ == tag) return this;
  for (const auto& child : children_) {
    if (View* found = child->findTag(tag)) return found;
  }
  return nullptr;
}

ViewController* View::nearestController() const {
  for (const View* view = this; view; view = view->parent_) {
    if (view->controller_) return view->controller_;
  }
  return nullptr;
}

// --- Geometry ---

QRectF View::frame() const {
  const QRectF plain = around(position_, bounds_.size());
  if (!transform_) return plain;
  return transform_->mapRect(plain.translated(-position_)).translated(position_);
}

void View::setFrame(const QRectF& frame) {
  QSizeF size = frame.size();
  if (transform_) {
    const QSizeF unit = transform_->mapRect(QRectF(0, 0, 1, 1)).size();
    if (transform_->type() <= QTransform::TxScale && !unit.isEmpty()) {
      size = {size.width() / unit.width(), size.height() / unit.height()};
    }
  }
  setCenter(frame.center());
  if (size != bounds_.size()) setBounds(QRectF(bounds_.topLeft(), size));
}

void View::setBounds(const QRectF& bounds) {
  if (bounds == bounds_) return;
  willChange(Property::bounds);
  const QSizeF before = bounds_.size();
  bounds_ = bounds;
  if (before != bounds_.size()) {
    resizeChildren(before);
    setNeedsLayout();
  }
  dirty();
}

void View::setCenter(QPointF center) {
  if (center == position_) return;
  willChange(Property::position);
  position_ = center;
  dirty();
}

void View::setTransform(const QTransform& transform) {
  if (transform == this->transform()) return;
  willChange(Property::transform);
  transform_ = transform.isIdentity() ? nullptr : std::make_unique<QTransform>(transform);
  dirty();
}

QTransform View::toParent() const {
  QTransform matrix;
  matrix.translate(position_.x(), position_.y());
  if (transform_) matrix = *transform_ * matrix;
  matrix.translate(-bounds_.center().x(), -bounds_.center().y());
  return matrix;
}

QTransform View::toRoot() const {
  QTransform matrix;
  for (const View* view = this; view; view = view->parent_) matrix *= view->toParent();
  return matrix;
}

QPointF View::convert(QPointF point, const View* to) const {
  const QPointF root = toRoot().map(point);
  return to ? to->toRoot().inverted().map(root) : root;
}

QPointF View::fromScreen(QPointF point) const {
  return toRoot().inverted().map(point);
}

QRectF View::convert(const QRectF& rect, const View* to) const {
  const QRectF root = toRoot().mapRect(rect);
  return to ? to->toRoot().inverted().mapRect(root) : root;
}

void View::resizeChildren(QSizeF before) {
  const auto spread = [](double origin, double length, double change, bool low, bool middle,
                         bool high) {
    const int parts = low + middle + high;
    if (parts == 0) return std::pair(origin, length);
    const double part = change / parts;
    return std::pair(origin + (low ? part : 0), length + (middle ? part : 0));
  };
  const QSizeF change = bounds_.size() - before;
  for (const auto& child : children_) {
    const int mask = child->resizing_;
    if (mask == kFixed || child->constrained_) continue;
    const QRectF old = child->frame();
    const auto [x, width] = spread(old.x(), old.width(), change.width(), mask & kFlexibleLeft,
                                   mask & kFlexibleWidth, mask & kFlexibleRight);
    const auto [y, height] = spread(old.y(), old.height(), change.height(), mask & kFlexibleTop,
                                    mask & kFlexibleHeight, mask & kFlexibleBottom);
    child->setFrame(QRectF(x, y, width, height));
  }
}

// --- Look ---

void View::setHidden(bool hidden) {
  if (hidden == hidden_) return;
  hidden_ = hidden;
  dirty();
}

void View::setAlpha(double alpha) {
  alpha = std::clamp(alpha, 0.0, 1.0);
  if (alpha == alpha_) return;
  willChange(Property::alpha);
  alpha_ = alpha;
  dirty();
}

void View::setBackgroundColor(const QColor& color) {
  if (color == background_) return;
  willChange(Property::background);
  background_ = color;
  dirty();
}

void View::setBackgroundPattern(const Image& image) {
  pattern_ = image ? std::make_unique<Image>(image) : nullptr;
  dirty();
}

void View::setBorder(double width, const QColor& color) {
  borderWidth_ = width;
  borderColor_ = color;
  dirty();
}

QColor View::tintColor() const {
  for (const View* view = this; view; view = view->parent_) {
    if (view->tint_.isValid()) return view->tint_;
  }
  return Theme::tint;
}

void View::setTintColor(const QColor& color) {
  tint_ = color;
  const std::function<void(View&)> tell = [&](View& view) {
    view.tintColorChanged();
    for (const auto& child : view.children_) {
      if (!child->tint_.isValid()) tell(*child);
    }
  };
  tell(*this);
  dirty();
}

// --- Layout ---

void View::setNeedsLayout() {
  needsLayout_ = true;
  View* top = this;
  for (; top->parent_; top = top->parent_) {
    if (top->parent_->childNeedsLayout_) return;
    top->parent_->childNeedsLayout_ = true;
  }
  if (window_) Screen::main().requestFrame();
}

/// One pass from the top down; answers whether there was anything to do.
bool View::layoutPass() {
  const bool mine = std::exchange(needsLayout_, false);
  if (mine) {
    if (constraints_) constraints_->solve();
    if (controller_) controller_->viewWillLayout();
    layout();
    if (controller_) controller_->viewDidLayout();
  }
  if (!childNeedsLayout_ && !mine) return false;
  childNeedsLayout_ = false;
  for (size_t i = 0; i < children_.size(); ++i) {
    const ViewPtr child = children_[i];
    if (child->needsLayout_ || child->childNeedsLayout_) child->layoutPass();
  }
  return true;
}

void View::layoutNow() {
  const ViewPtr self = weak_from_this().expired() ? nullptr : strong(this);
  View* top = this;
  for (View* view = parent_; view; view = view->parent_) {
    if (view->needsLayout_) top = view;
  }
  // What asks again while layout runs is served too; a view that never comes to rest is left.
  for (int pass = 0; pass < 20 && top->layoutPass(); ++pass) {
  }
}

void View::sizeToFit() {
  const QRectF before = frame();
  setFrame(QRectF(before.topLeft(), sizeThatFits({})));
}

QSizeF View::sizeThatFits(QSizeF) const {
  const QSizeF natural = intrinsicSize();
  return {natural.width() < 0 ? bounds_.width() : natural.width(),
          natural.height() < 0 ? bounds_.height() : natural.height()};
}

void View::setConstrained(bool constrained) {
  if (constrained == constrained_) return;
  constrained_ = constrained;
  if (parent_) parent_->setNeedsLayout();
}

Constraints& View::constraints() {
  if (!constraints_) constraints_ = std::make_unique<Constraints>(*this);
  return *constraints_;
}

void View::intrinsicSizeChanged() {
  if (constrained_ && parent_) parent_->constraintsChanged();
}

/// The topmost holder of rules solves for all below it.
void View::constraintsChanged() {
  for (View* view = this; view; view = view->parent_) {
    if (view->constraints_) view->setNeedsLayout();
    if (!view->constrained_) break;
  }
}

// --- Movement ---

void View::willChange(Property property) {
  const auto& group = MotionGroup::current();
  if (!group) {
    if (motion_) motion_->stop(property);
    return;
  }
  const Numbers end = numbers(property);
  const Numbers from = motion_ ? motion_->seen(property, end) : end;
  if (!motion_) motion_ = std::make_unique<Motion>();
  motion_->set(property, from, group);
  group->joined(this, property, from);
}

void View::motionEnded() {
  if (!motion_) return;
  motion_->sweep();
  if (motion_->isEmpty()) motion_.reset();
}

void View::stopAnimations() {
  if (const auto motion = std::move(motion_)) motion->stop();
  if (const auto keys = std::move(keyAnimations_)) keys->stopAll();
  dirty();
}

Numbers View::numbers(Property property) const {
  switch (property) {
    case Property::position:
      return {position_.x(), position_.y()};
    case Property::bounds:
      return {bounds_.x(), bounds_.y(), bounds_.width(), bounds_.height()};
    case Property::alpha:
      return {alpha_};
    case Property::background:
      return {background_.redF(), background_.greenF(), background_.blueF(),
              background_.isValid() ? background_.alphaF() : 0.0};
    case Property::transform: {
      const QTransform matrix = transform();
      return {matrix.m11(), matrix.m12(), matrix.m21(), matrix.m22(), matrix.dx(), matrix.dy()};
    }
  }
  return {};
}

void View::setNumbers(Property property, const Numbers& n) {
  switch (property) {
    case Property::position:
      return setCenter({n[0], n[1]});
    case Property::bounds:
      return setBounds({n[0], n[1], n[2], n[3]});
    case Property::alpha:
      return setAlpha(n[0]);
    case Property::background:
      return setBackgroundColor(QColor::fromRgbF(n[0], n[1], n[2], n[3]));
    case Property::transform:
      return setTransform({n[0], n[1], n[2], n[3], n[4], n[5]});
  }
}

View::Seen View::seen() const {
  Seen seen{position_, bounds_, alpha_, background_, {}};
  if (transform_) seen.transform = *transform_;
  if (motion_) {
    const auto now = [&](Property property) { return motion_->seen(property, numbers(property)); };
    const Numbers position = now(Property::position);
    const Numbers bounds = now(Property::bounds);
    const Numbers color = now(Property::background);
    const Numbers matrix = now(Property::transform);
    seen.position = {position[0], position[1]};
    seen.bounds = {bounds[0], bounds[1], bounds[2], bounds[3]};
    seen.alpha = std::clamp(now(Property::alpha)[0], 0.0, 1.0);
    const auto part = [&](int i) { return static_cast<float>(std::clamp(color[i], 0.0, 1.0)); };
    seen.background = QColor::fromRgbF(part(0), part(1), part(2), part(3));
    const QTransform transform(matrix[0], matrix[1], matrix[2], matrix[3], matrix[4], matrix[5]);
    seen.transform.reset();
    if (!transform.isIdentity()) seen.transform = transform;
  }
  if (keyAnimations_) {
    KeyAnimations::Look look{seen.position, seen.alpha, seen.background, {}};
    if (seen.transform) look.transform = *seen.transform;
    keyAnimations_->apply(look);
    seen.position = look.position;
    seen.alpha = look.alpha;
    seen.background = look.background;
    seen.transform.reset();
    if (!look.transform.isIdentity()) seen.transform = look.transform;
  }
  return seen;
}

QRectF View::seenFrame() const {
  const Seen now = seen();
  const QRectF plain = around(now.position, now.bounds.size());
  if (!now.transform) return plain;
  return now.transform->mapRect(plain.translated(-now.position)).translated(now.position);
}
QRectF View::seenBounds() const {
  return motion_ ? seen().bounds : bounds_;
}
double View::seenAlpha() const {
  return seen().alpha;
}

// --- Touches ---

void View::addGesture(std::shared_ptr<Gesture> gesture) {
  if (!gesture) return;
  if (View* old = gesture->view()) old->removeGesture(gesture.get());
  gesture->view_ = this;
  gestures_.push_back(std::move(gesture));
}

void View::removeGesture(const Gesture* gesture) {
  const auto at = std::find_if(gestures_.begin(), gestures_.end(),
                               [&](const auto& other) { return other.get() == gesture; });
  if (at == gestures_.end()) return;
  const auto kept = *at;
  gestures_.erase(at);
  kept->cancel();
  kept->view_ = nullptr;
}

View* View::hitTest(QPointF point) {
  if (hidden_ || alpha_ < 0.01 || !takesTouches_ || !contains(point)) return nullptr;
  const auto children = children_;
  for (auto at = children.rbegin(); at != children.rend(); ++at) {
    if ((*at)->hidden_) continue;
    const QTransform matrix = (*at)->toParent();
    if (!matrix.isInvertible()) continue;
    if (View* hit = (*at)->hitTest(matrix.inverted().map(point))) return hit;
  }
  return this;
}

void View::touchesBegan(const Touch& touch) {
  if (controller_) controller_->touchesBegan(touch);
  if (parent_) parent_->touchesBegan(touch);
}
void View::touchesMoved(const Touch& touch) {
  if (controller_) controller_->touchesMoved(touch);
  if (parent_) parent_->touchesMoved(touch);
}
void View::touchesEnded(const Touch& touch) {
  if (controller_) controller_->touchesEnded(touch);
  if (parent_) parent_->touchesEnded(touch);
}
void View::touchesCancelled(const Touch& touch) {
  if (controller_) controller_->touchesCancelled(touch);
  if (parent_) parent_->touchesCancelled(touch);
}

bool View::hasFocus() const {
  const View* focus = Screen::main().focus();
  return focus && focus->isInside(this);
}

void View::endEditing() {
  if (hasFocus()) Screen::main().endEditing();
}

}  // namespace ui
