#pragma once

#include "platform/ui/controls/Control.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Label.h"

/// By how much the bubble grows to the left while it is held and carries a date.
inline constexpr double kZVSliderHighlightedMoreWidth = 132;

/// A handle beside a long list that scrolls it fast: a bubble whose height is the place in the
/// list. It comes when its owner says so and fades away after the last touch; what lies beside the
/// bubble gets its touches. Sends `down`, `valueChanged` and, at the end of every drag, `cancel`.
/// Main thread.
class ZVSlider final : public ui::Control {
 public:
  explicit ZVSlider(const QRectF& frame, bool isShowText = false);

  void showContentView();
  /// Hides that are on their way already keep their own time.
  void hideContentViewDelay(double seconds);
  void hideContentViewWithDelay() { hideContentViewDelay(2); }

  /// 0 at the top, 1 at the bottom.
  double value() const;
  void setValue(double value);
  void setValue(double value, bool animated);

  // The date, only with text.
  const std::shared_ptr<ui::Label>& monthLabel0() const { return monthLabel0_; }
  const std::shared_ptr<ui::Label>& monthLabel1() const { return monthLabel1_; }
  const std::shared_ptr<ui::Label>& monthLabel2() const { return monthLabel2_; }
  const std::shared_ptr<ui::Label>& dayAndYearLabel() const { return dayAndYearLabel_; }
  const std::shared_ptr<ui::ImageView>& contentView() const { return contentView_; }

  void setHighlighted(bool highlighted) override;
  ui::View* hitTest(QPointF point) override;
  void willMoveToWindow(ui::Window* window) override;
  void touchesBegan(const ui::Touch& touch) override;
  void touchesMoved(const ui::Touch& touch) override;
  void touchesEnded(const ui::Touch&) override { endDrag(); }
  void touchesCancelled(const ui::Touch&) override { endDrag(); }

 private:
  std::shared_ptr<ui::Label> addLabel(double x, double width, double fontSize);
  void addDate();
  void widen(bool wide);
  void hide();
  void endDrag();
  double travel() const { return height() - contentView_->height(); }

  const std::shared_ptr<ui::ImageView> contentView_;
  std::shared_ptr<ui::Label> monthLabel0_;
  std::shared_ptr<ui::Label> monthLabel1_;
  std::shared_ptr<ui::Label> monthLabel2_;
  std::shared_ptr<ui::Label> dayAndYearLabel_;
  bool isCancelDalayHidden_ = false;
  QPointF beginTrackingPoint_;
  QPointF beginTrackingCenter_;
};
