#include "app/shared/views/transitions/FlipTransition.h"

#include "platform/ui/motion/FrameClock.h"

namespace {

/// Covers the view with its pictures from before and after the change.
class FlipCover final : public ui::View {
 public:
  FlipCover(ui::Image front, ui::Image back, FlipSide from, double seconds)
      : front_(std::move(front)),
        back_(std::move(back)),
        turn_(from == FlipSide::left ? -180 : 180) {
    setBackgroundColor(Qt::black);
    const double start = ui::FrameClock::shared().now();
    clock_ = ui::FrameClock::shared().start(weakly([=, this](double now) {
      repaint(progress_, ui::kEaseInOut.at(std::min((now - start) / seconds, 1.0), seconds));
      if (now - start < seconds) return true;
      removeFromParent();
      return false;
    }));
  }

  void paint(QPainter& painter, const QRectF& rect) override {
    const bool showsFront = progress_ < 0.5;
    const double angle = turn_ * (showsFront ? progress_ : progress_ - 1);
    painter.save();
    painter.translate(rect.center());
    painter.setWorldTransform(QTransform().rotate(angle, Qt::YAxis), true);
    (showsFront ? front_ : back_).draw(painter, rect.translated(-rect.center()));
    painter.restore();
  }

 private:
  const ui::Image front_;
  const ui::Image back_;
  const double turn_;
  double progress_ = 0;
  std::shared_ptr<void> clock_;
};

}  // namespace

void flipView(ui::View& view, FlipSide from, double seconds, const std::function<void()>& change) {
  const ui::Image before = view.picture();
  change();
  view.layoutNow();
  view.add(std::make_shared<FlipCover>(before, view.picture(), from, seconds))
      ->setFrame(view.bounds());
}
