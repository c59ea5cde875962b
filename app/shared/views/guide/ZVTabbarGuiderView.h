#pragma once

#include "platform/ui/controls/Control.h"
#include "platform/ui/view/Label.h"

/// A coach mark: a dark veil with a lit spot over an item of the tab bar, and a hint beside it. A
/// tap anywhere removes it. Main thread. The app does not use it yet.
class ZVTabbarGuiderView : public ui::Control {
 public:
  static constexpr double kFadeSeconds = 0.3;

  explicit ZVTabbarGuiderView(const QString& hint = QStringLiteral("新功能在这里"));

  /// The middle of the spot.
  void setFocusX(double x);
  void hideSelf();

  void layout() override;
  void paint(QPainter& painter, const QRectF& rect) override;

 protected:
  virtual QPointF spotCenter() const;
  virtual QPointF tipsOrigin(QSizeF size) const;

 private:
  const ui::ViewPtr bubble_;
  const std::shared_ptr<ui::Label> hint_;
  double focusX_ = 0;
};

/// The same over the right item of the navigation bar.
class ZVNavItemGuiderView final : public ZVTabbarGuiderView {
 public:
  ZVNavItemGuiderView() : ZVTabbarGuiderView(QStringLiteral("点击这里查看更多操作")) {}

 private:
  QPointF spotCenter() const override { return {width() - 28, 42}; }
  QPointF tipsOrigin(QSizeF size) const override { return {width() - 8 - size.width(), 68}; }
};
