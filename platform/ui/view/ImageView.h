#pragma once

#include "platform/ui/view/View.h"

namespace ui {

/// How a picture lies in its view.
enum class ContentMode { stretch = 0, fit = 1, fill = 2, center = 4 };

/// Shows a picture, or nothing.
class ImageView : public View {
 public:
  ImageView();
  explicit ImageView(const Image& image);

  const Image& image() const { return image_; }
  void setImage(const Image& image);
  /// Fades over from what is shown.
  void setImage(const Image& image, double fadeSeconds);
  ContentMode contentMode() const { return mode_; }
  void setContentMode(ContentMode mode) { repaint(mode_, mode); }
  /// Shown in the tint colour, whatever colours it has.
  void setTemplate(bool isTemplate) { repaint(template_, isTemplate); }

  void paint(QPainter& painter, const QRectF& rect) override;
  QSizeF intrinsicSize() const override;
  bool roundsItself() const override { return true; }
  void tintColorChanged() override { setNeedsDisplay(); }

 private:
  void drawFitted(QPainter& painter, const QRectF& rect, const Image& image) const;

  Image image_;
  Image before_;
  Image tinted_;
  QColor tintedWith_;
  ContentMode mode_ = ContentMode::stretch;
  bool template_ = false;
  double fadeStart_ = 0;
  double fadeSeconds_ = 0;
  std::shared_ptr<void> fade_;
};

}  // namespace ui
