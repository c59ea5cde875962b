#include "platform/ui/text/TextField.h"

#include <algorithm>

#include "platform/ui/Calls.h"
#include "platform/ui/controls/Button.h"
#include "platform/ui/touch/Touch.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Theme.h"

namespace ui {

TextField::TextField() {
  editor().setFont(systemFont(16));
  editor().shouldChange = [this](TextRange range, const QString& replacement) {
    const auto delegate = delegate_.lock();
    return !delegate || delegate->shouldChange(*this, range, replacement);
  };
  editor().fitting = [this](TextRange range, const QString& replacement) {
    const auto delegate = delegate_.lock();
    return delegate ? delegate->fitting(*this, range, replacement) : replacement;
  };
  editor().changed = [this] {
    setNeedsLayout();
    Calls::current().send(*this, ControlEvent::editingChanged);
  };
}

void TextField::setText(const QString& text) {
  if (text == editor().text() && !editor().isComposing()) return;
  editor().setText(text);
  scroll_ = 0;
  caretMoved();
  setNeedsLayout();
}

void TextField::setPlaceholder(const QString& text) {
  setPlaceholder({{text, editor().font(), Theme::placeholder}});
}
void TextField::setPlaceholder(std::vector<TextRun> runs) {
  for (TextRun& run : runs) {
    if (run.font.pixelSize() <= 0) run.font = editor().font();
    if (!run.color.isValid()) run.color = Theme::placeholder;
  }
  placeholder_.setRuns(std::move(runs));
  setNeedsDisplay();
}

void TextField::setFont(const QFont& font) {
  editor().setFont(font);
  auto runs = placeholder_.runs();
  for (TextRun& run : runs) run.font = font;
  placeholder_.setRuns(std::move(runs));
  intrinsicSizeChanged();
}

// --- Views at the sides ---

void TextField::setClearButton(Showing showing) {
  if (!clear_.view) {
    auto button = std::make_shared<Button>(Image::named("ico_login_clear"));
    button->setFrame(QRectF(0, 0, 28, 28));
    button->onTap([this](Control&) { clear(); });
    clear_.view = add(button);
  }
  clear_.showing = showing;
  setNeedsLayout();
}

void TextField::clear() {
  editor().replace({0, static_cast<int>(text().size())}, QString(), false);
}

void TextField::setLeftView(ViewPtr view) {
  if (left_.view) left_.view->removeFromParent();
  left_ = {std::move(view), Showing::always};
  if (left_.view) add(left_.view);
  setNeedsLayout();
}
void TextField::setRightView(ViewPtr view, Showing showing) {
  if (right_.view) right_.view->removeFromParent();
  right_ = {std::move(view), showing};
  if (right_.view) add(right_.view);
  setNeedsLayout();
}

bool TextField::shows(const Side& side) const {
  if (!side.view) return false;
  return side.showing == Showing::always || (side.showing == Showing::whileEditing && isFocused());
}

void TextField::layout() {
  for (const Side* side : {&left_, &right_, &clear_}) {
    if (!side->view) continue;
    const bool own = side == &clear_;
    const bool shown = shows(*side) && !(own && text().isEmpty());
    // Whoever set a side view may hide it himself.
    if (own) {
      side->view->setHidden(!shown);
    } else {
      side->view->setAlpha(shown ? 1 : 0);
    }
    const QSizeF size = side->view->size();
    const double x = side == &left_ ? 0 : width() - size.width();
    side->view->setFrame(QRectF(QPointF(x, (height() - size.height()) / 2), size));
  }
  // The text may have been set before the field had its width.
  const double before = scroll_;
  caretMoved();
  if (scroll_ != before) setNeedsDisplay();
}

QRectF TextField::textRect(const QRectF& bounds) const {
  QRectF rect = bounds.marginsRemoved(insets_);
  if (shows(left_)) rect.setLeft(rect.left() + left_.view->width());
  if (shows(right_)) {
    rect.setRight(rect.right() - right_.view->width());
  } else if (shows(clear_)) {
    rect.setRight(rect.right() - clear_.view->width());
  }
  return rect;
}

QPointF TextField::textOrigin() const {
  const QRectF rect = textRect(bounds());
  const double height = const_cast<TextField*>(this)->editor().size().height();
  return {rect.left() - scroll_, rect.center().y() - height / 2};
}

/// Keeps the caret in view, or the beginning where there is none.
void TextField::caretMoved() {
  const double room = textRect(bounds()).width() - 2;
  const double x = editor().caretRect().x();
  const double length = editor().size().width();
  if (length <= room || !isFocused()) {
    scroll_ = 0;
  } else {
    scroll_ = std::clamp(scroll_, std::max(x - room, 0.0), x);
  }
}

void TextField::paint(QPainter& painter, const QRectF& rect) {
  const QRectF area = textRect(rect);
  if (text().isEmpty()) placeholder_.paint(painter, area);
  // Only whoever types can scroll to the rest.
  if (!isFocused() && !editor().isSecure() && editor().size().width() > area.width()) {
    TextBlock cut;
    cut.setRuns({{text(), editor().font(), editor().color()}});
    return cut.paint(painter, area);
  }
  painter.save();
  painter.setClipRect(area.adjusted(-2, 0, 2, 0) & rect, Qt::IntersectClip);
  painter.translate(textOrigin());
  editor().paint(painter, isFocused(), isCaretShown(), tintColor());
  painter.restore();
}

QSizeF TextField::sizeThatFits(QSizeF available) const {
  const double width = available.width() > 0 ? available.width() : 100;
  return {width, intrinsicSize().height()};
}
QSizeF TextField::intrinsicSize() const {
  const QFont& font = const_cast<TextField*>(this)->editor().font();
  return {-1, lineHeight(font) + insets_.top() + insets_.bottom()};
}

QString TextField::shownText() const {
  if (text().isEmpty()) return placeholder_.text();
  return const_cast<TextField*>(this)->editor().isSecure() ? QString() : text();
}

// --- Touches and focus ---

bool TextField::beginTracking(const Touch& touch) {
  if (isFocused()) {
    editor().tap(touch.in(this) - textOrigin(), touch.taps, touch.isShiftHeld);
  }
  return true;
}

bool TextField::continueTracking(const Touch& touch) {
  selectTo(touch);
  return true;
}

void TextField::endTracking(const Touch& touch) {
  if (isFocused() || !becomeFocus()) return;
  editor().tap(touch.in(this) - textOrigin(), 1);
}

bool TextField::mayBegin() {
  const auto delegate = delegate_.lock();
  return !delegate || delegate->shouldBeginEditing(*this);
}
void TextField::began() {
  setNeedsLayout();
  if (const auto delegate = delegate_.lock()) delegate->didBeginEditing(*this);
}
void TextField::ended() {
  setNeedsLayout();
  if (const auto delegate = delegate_.lock()) delegate->didEndEditing(*this);
}
bool TextField::returnPressed() {
  if (const auto delegate = delegate_.lock()) delegate->returnPressed(*this);
  return true;
}

}  // namespace ui
