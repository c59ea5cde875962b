#pragma once

#include <array>
#include <optional>

#include "platform/ui/controls/Control.h"

namespace ui {

class ImageView;
class Label;

enum class ButtonState { normal, highlighted, disabled, selected, selectedHighlighted };

/// A picture and a title that can be pressed. What is not set for a state is taken from the normal
/// one.
class Button : public Control {
 public:
  Button();
  explicit Button(const QString& title, Handler tapped = {});
  explicit Button(const Image& image, Handler tapped = {});

  void setTitle(const QString& title, ButtonState state = ButtonState::normal);
  void setTitleColor(const QColor& color, ButtonState state = ButtonState::normal);
  void setImage(const Image& image, ButtonState state = ButtonState::normal);
  void setBackgroundImage(const Image& image, ButtonState state = ButtonState::normal);
  QString title(ButtonState state = ButtonState::normal) const;
  QString currentTitle() const;
  Image currentImage() const;
  Image currentBackgroundImage() const;

  const std::shared_ptr<Label>& titleLabel() const { return label_; }
  const std::shared_ptr<ImageView>& imageView() const { return imageView_; }
  void setFont(const QFont& font);
  void setContentInsets(const QMarginsF& insets);
  void setImageInsets(const QMarginsF& insets) { relayout(imageInsets_, insets); }
  void setTitleInsets(const QMarginsF& insets) { relayout(titleInsets_, insets); }
  void setAlignment(Qt::Alignment alignment) { relayout(alignment_, alignment); }
  /// The picture above the title.
  void setStacked(bool stacked, double gap = 4);
  /// Its picture gets darker while pressed, unless told not to.
  void setDimsWhenPressed(bool dims) { dims_ = dims; }
  /// Makes the touched area larger (negative values), while it is enabled and visible.
  void setHitInsets(const QMarginsF& insets) { hitInsets_ = insets; }

  void layout() override;
  void paint(QPainter& painter, const QRectF& rect) override;
  QSizeF sizeThatFits(QSizeF available) const override;
  QSizeF intrinsicSize() const override { return sizeThatFits({}); }
  bool contains(QPointF point) const override;
  void tintColorChanged() override { stateChanged(); }
  void didMoveToWindow() override;

 protected:
  void stateChanged() override;

 private:
  struct Look {
    std::optional<QString> title;
    std::optional<Image> image;
    std::optional<Image> background;
    QColor color;
  };

  ButtonState state() const;
  template <class T>
  T current(std::optional<T> Look::*field) const;

  std::array<Look, 5> looks_;
  std::shared_ptr<ImageView> imageView_;
  std::shared_ptr<Label> label_;
  QMarginsF contentInsets_;
  QMarginsF imageInsets_;
  QMarginsF titleInsets_;
  QMarginsF hitInsets_;
  Qt::Alignment alignment_ = Qt::AlignCenter;
  bool dims_ = true;
  bool stacked_ = false;
  double gap_ = 0;
};

}  // namespace ui
