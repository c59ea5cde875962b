#include "platform/ui/controls/Button.h"

#include <algorithm>

#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Label.h"

namespace ui {

Button::Button()
    : imageView_(add(std::make_shared<ImageView>())), label_(add(std::make_shared<Label>())) {
  label_->setFont(systemFont(16));
}

Button::Button(const QString& title, Handler tapped) : Button() {
  setTitle(title);
  if (tapped) onTap(std::move(tapped));
}

Button::Button(const Image& image, Handler tapped) : Button() {
  setImage(image);
  if (tapped) onTap(std::move(tapped));
}

ButtonState Button::state() const {
  if (!isEnabled()) return ButtonState::disabled;
  if (isSelected()) {
    return isHighlighted() ? ButtonState::selectedHighlighted : ButtonState::selected;
  }
  return isHighlighted() ? ButtonState::highlighted : ButtonState::normal;
}

template <class T>
T Button::current(std::optional<T> Look::*field) const {
  const auto& own = looks_[static_cast<size_t>(state())].*field;
  if (own) return *own;
  const auto& selected = looks_[static_cast<size_t>(ButtonState::selected)].*field;
  if (state() == ButtonState::selectedHighlighted && selected) return *selected;
  return (looks_[0].*field).value_or(T());
}

void Button::setTitle(const QString& title, ButtonState state) {
  looks_[static_cast<size_t>(state)].title = title;
  if (state == ButtonState::selected) setTakesDoubleClicks(false);  // it switches
  stateChanged();
}
void Button::setTitleColor(const QColor& color, ButtonState state) {
  looks_[static_cast<size_t>(state)].color = color;
  stateChanged();
}
void Button::setImage(const Image& image, ButtonState state) {
  looks_[static_cast<size_t>(state)].image = image;
  if (state == ButtonState::selected) setTakesDoubleClicks(false);
  stateChanged();
}
void Button::setBackgroundImage(const Image& image, ButtonState state) {
  looks_[static_cast<size_t>(state)].background = image;
  stateChanged();
}

QString Button::title(ButtonState state) const {
  return looks_[static_cast<size_t>(state)].title.value_or(looks_[0].title.value_or(QString()));
}
QString Button::currentTitle() const {
  return current(&Look::title);
}
Image Button::currentImage() const {
  return current(&Look::image);
}
Image Button::currentBackgroundImage() const {
  return current(&Look::background);
}

void Button::setFont(const QFont& font) {
  label_->setFont(font);
  setNeedsLayout();
  intrinsicSizeChanged();
}
void Button::setContentInsets(const QMarginsF& insets) {
  contentInsets_ = insets;
  setNeedsLayout();
  intrinsicSizeChanged();
}
void Button::setStacked(bool stacked, double gap) {
  stacked_ = stacked;
  gap_ = gap;
  setNeedsLayout();
}

void Button::stateChanged() {
  const QString title = currentTitle();
  const QColor own = looks_[static_cast<size_t>(state())].color;
  const QColor selected = looks_[static_cast<size_t>(ButtonState::selected)].color;
  const QColor normal = looks_[0].color.isValid() ? looks_[0].color : tintColor();
  QColor color = own.isValid() ? own : normal;
  if (!own.isValid() && isSelected() && selected.isValid()) color = selected;
  const bool textFades = !own.isValid() && !currentImage() && !current(&Look::background);
  const bool ownLook = own.isValid() || looks_[static_cast<size_t>(state())].background;
  if (!isEnabled() && !ownLook) color.setAlphaF(color.alphaF() * 0.4f);
  if (isHighlighted() && textFades) color.setAlphaF(color.alphaF() * 0.3f);
  label_->setText(title);
  label_->setTextColor(color);
  const Image before = imageView_->image();
  imageView_->setImage(currentImage());
  const bool ownImage = looks_[static_cast<size_t>(state())].image.has_value();
  const double pressed = isHighlighted() && dims_ && !ownImage ? 0.45 : 1;
  imageView_->setAlpha(isEnabled() || ownImage ? pressed : 0.4);
  setNeedsLayout();
  setNeedsDisplay();
  intrinsicSizeChanged();
}

/// The tint comes from whoever holds it.
void Button::didMoveToWindow() {
  if (window()) stateChanged();
}

QSizeF Button::sizeThatFits(QSizeF) const {
  const QSizeF image = currentImage().size();
  const QSizeF text = label_->sizeThatFits({});
  const QMarginsF& in = contentInsets_;
  const QSizeF content =
      stacked_ ? QSizeF(std::max(image.width(), text.width()),
                        image.height() + text.height() + (image.isEmpty() ? 0 : gap_))
               : QSizeF(image.width() + text.width(), std::max(image.height(), text.height()));
  QSizeF size = content + QSizeF(in.left() + in.right(), in.top() + in.bottom());
  if (const Image background = current(&Look::background))
    size = size.expandedTo(background.size());
  return size;
}

void Button::layout() {
  const QRectF area = bounds().marginsRemoved(contentInsets_);
  const QSizeF image = imageView_->image().size();
  QSizeF text = label_->sizeThatFits({});
  const auto placed = [](QRectF rect, const QMarginsF& insets) {
    return rect.translated((insets.left() - insets.right()) / 2,
                           (insets.top() - insets.bottom()) / 2);
  };
  if (stacked_) {
    const double height = image.height() + text.height() + gap_;
    const double top = area.center().y() - height / 2;
    imageView_->setFrame(
        placed(QRectF(QPointF(area.center().x() - image.width() / 2, top), image), imageInsets_));
    label_->setAlignment(Qt::AlignHCenter);
    label_->setFrame(
        placed(QRectF(area.left(), top + image.height() + gap_, area.width(), text.height()),
               titleInsets_));
    return;
  }
  text.setWidth(std::clamp(area.width() - image.width(), 0.0, text.width()));
  const double width = image.width() + text.width();
  double x = area.center().x() - width / 2;
  if (alignment_ & Qt::AlignLeft) x = area.left();
  if (alignment_ & Qt::AlignRight) x = area.right() - width;
  const auto y = [&](double height) {
    if (alignment_ & Qt::AlignTop) return area.top();
    if (alignment_ & Qt::AlignBottom) return area.bottom() - height;
    return area.center().y() - height / 2;
  };
  // Whole points keep pictures sharp.
  const QPointF at(std::round(x * 2) / 2, std::round(y(image.height()) * 2) / 2);
  imageView_->setFrame(placed(QRectF(at, image), imageInsets_));
  label_->setFrame(
      placed(QRectF(QPointF(x + image.width(), y(text.height())), text), titleInsets_));
}

void Button::paint(QPainter& painter, const QRectF& rect) {
  const Image background = current(&Look::background);
  if (!background) return;
  background.draw(painter, rect);
  const bool own = looks_[static_cast<size_t>(state())].background.has_value();
  if (isHighlighted() && dims_ && !own) painter.fillRect(rect, QColor(0, 0, 0, 40));
}

bool Button::contains(QPointF point) const {
  if (!isEnabled() || isHidden() || hitInsets_.isNull()) return Control::contains(point);
  return bounds().marginsRemoved(hitInsets_).contains(point);
}

}  // namespace ui
