#include "platform/ui/text/TextView.h"

#include "platform/ui/touch/Touch.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Theme.h"

namespace ui {

TextView::TextView() {
  editor().setFont(systemFont(16));
  editor().setMultiline(true);
  setAlwaysBounceVertical(true);
  editor().shouldChange = [this](TextRange range, const QString& replacement) {
    const auto delegate = delegate_.lock();
    return !delegate || delegate->shouldChange(*this, range, replacement);
  };
  editor().changed = [this] {
    setNeedsLayout();
    if (const auto delegate = delegate_.lock()) delegate->didChange(*this);
  };
}

void TextView::setText(const QString& text) {
  if (text == this->text() && !editor().isComposing()) return;
  editor().setText(text);
  setNeedsLayout();
}
void TextView::setFont(const QFont& font) {
  editor().setFont(font);
  setNeedsLayout();
}
void TextView::setPlaceholder(const QString& text) {
  placeholder_.setRuns({{text, editor().font(), Theme::placeholder}});
  setNeedsDisplay();
}
void TextView::layout() {
  editor().setWidth(width() - insets_.left() - insets_.right());
  editor().setPageHeight(height() - insets_.top() - insets_.bottom());
  const double height = editor().size().height() + insets_.top() + insets_.bottom();
  setContentSize({width(), height});
}

QSizeF TextView::sizeThatFits(QSizeF available) const {
  const double width = available.width() > 0 ? available.width() : this->width();
  const QSizeF text = measure(this->text().isEmpty() ? QStringLiteral(" ") : this->text(),
                              const_cast<TextView*>(this)->editor().font(),
                              width - insets_.left() - insets_.right());
  return {width, text.height() + insets_.top() + insets_.bottom()};
}

void TextView::paint(QPainter& painter, const QRectF& rect) {
  painter.save();
  painter.setClipRect(rect, Qt::IntersectClip);
  painter.translate(textOrigin());
  if (text().isEmpty()) {
    const double line = lineHeight(editor().font());
    placeholder_.paint(painter, QRectF(0, 0, width() - insets_.left() - insets_.right(), line));
  }
  editor().paint(painter, isFocused(), isCaretShown(), tintColor());
  painter.restore();
}

void TextView::caretMoved() {
  if (!isFocused()) return;
  layout();
  scrollToRect(editor().caretRect().translated(textOrigin()).adjusted(0, -4, 0, 4), false);
}

void TextView::touchesBegan(const Touch& touch) {
  if (!isFocused()) return;
  editor().tap(touch.in(this) - textOrigin(), touch.taps, touch.isShiftHeld);
}
void TextView::touchesMoved(const Touch& touch) {
  selectTo(touch);
}
void TextView::touchesEnded(const Touch& touch) {
  if (!editable_) return View::touchesEnded(touch);
  if (!isFocused() && becomeFocus()) editor().tap(touch.in(this) - textOrigin(), touch.taps);
}

bool TextView::mayBegin() {
  const auto delegate = delegate_.lock();
  return !delegate || delegate->shouldBeginEditing(*this);
}
void TextView::began() {
  if (const auto delegate = delegate_.lock()) delegate->didBeginEditing(*this);
}
void TextView::ended() {
  if (const auto delegate = delegate_.lock()) delegate->didEndEditing(*this);
}

}  // namespace ui
