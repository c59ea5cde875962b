#include "app/features/photos/cleaner/ZVGaugeView.h"

#include <numbers>

#include "app/common/text/UWCategory.h"
#include "app/shared/views/Colors.h"
#include "platform/ui/motion/FrameClock.h"
#include "platform/ui/motion/KeyAnimations.h"
#include "platform/ui/view/Screen.h"

namespace {

constexpr unsigned kFull = 100;
constexpr double kAnimationSeconds = 4;
constexpr double kDiscPadding = 6;
const std::string kRotation = "rotationAnimation";

}  // namespace

ZVGaugeView::ZVGaugeView(const QRectF& frame)
    : View(frame),
      scale_(ui::Screen::main().scale()),
      radius_((frame.height() - 16) / 2),
      tickLength_(scale_ + 5),
      lineWidth_((scale_ + 2) / scale_),
      tickCount_(static_cast<int>((scale_ + 28) * 4)),
      disc_(add(std::make_shared<View>())),
      dots_(add(std::make_shared<ui::ShapeView>())) {
  const double discRadius = radius_ - tickLength_ - kDiscPadding;
  disc_->setBounds({0, 0, 2 * discRadius, 2 * discRadius});
  disc_->setCenter(bounds().center());
  disc_->setCornerRadius(discRadius);
  disc_->setBackgroundColor(colors::previewBar);
  disc_->setTakesTouches(false);
  dots_->setTakesTouches(false);
  dots_->setFrame(bounds());
  dots_->setStroke(colors::success, 2 * lineWidth_);
  dots_->setPath(tickPath(tickCount_, radius_ - 0.25 * lineWidth_ / scale_));
  dots_->setHidden(true);
}

QPainterPath ZVGaugeView::tickPath(int lastTick, double innerRadius) const {
  QPainterPath path;
  for (int tick = 0; tick <= lastTick; ++tick) {
    const double angle = 2 * std::numbers::pi * tick / tickCount_;
    const QPointF direction(std::sin(angle), -std::cos(angle));
    path.moveTo(bounds().center() + direction * innerRadius);
    path.lineTo(bounds().center() + direction * radius_);
  }
  return path;
}

void ZVGaugeView::paint(QPainter& painter, const QRectF&) {
  if (!dots_->isHidden()) return;
  const auto stroke = [&](int lastTick, const QColor& color) {
    painter.strokePath(tickPath(lastTick, radius_ - tickLength_),
                       QPen(color, lineWidth_, Qt::SolidLine, Qt::FlatCap));
  };
  painter.setRenderHint(QPainter::Antialiasing);
  stroke(tickCount_, changeAlpha(colors::previewBar, 0.2));
  stroke(static_cast<int>(animationProgress_ / kFull * tickCount_), colors::previewBar);
}

void ZVGaugeView::setProgress(unsigned progress, bool animated) {
  progress = std::min(progress, kFull);
  if (progress == progress_) return;
  if (std::exchange(progress_, progress) == kFull) {
    disc_->stopAnimations();
    disc_->setTransform({});
    disc_->setBackgroundColor(colors::previewBar);
    showDots(false);
  }
  isNotified_ = false;
  if (!animated) {
    clock_ = nullptr;
    return repaint(animationProgress_, progress);
  }
  animationFrom_ = animationProgress_;
  animationStart_ = ui::FrameClock::shared().now();
  clock_ =
      ui::FrameClock::shared().start(weakly([this](double now) { return animateProgress(now); }));
}

bool ZVGaugeView::animateProgress(double now) {
  const double target = progress_;
  const double share = (now - animationStart_) / kAnimationSeconds;
  repaint(animationProgress_,
          std::min(std::lerp(animationFrom_, target, std::min(share, 1.0)), target));
  const bool isOver = animationProgress_ == target;
  if (progress_ != kFull) return !isOver;
  if (animationProgress_ > 70 && !std::exchange(isNotified_, true)) progressAnimationWillFinished();
  if (isOver) progressAnimationFinished();
  return !isOver;
}

void ZVGaugeView::progressAnimationFinished() {
  scaleDisc(0.9, 0.1, [this] {
    scaleDisc(1.14 + 0.01 * scale_, 0.28, [this] {
      showDots(true);
      scaleDisc((radius_ - 0.25 * lineWidth_ / scale_) / (radius_ - tickLength_), 0.1, [] {});
    });
    willFinishAnimattion();
  });
}

void ZVGaugeView::willFinishAnimattion() {
  ui::animate(0.4, [&] { disc_->setBackgroundColor(colors::success); });
}

void ZVGaugeView::scaleDisc(double scale, double seconds, std::function<void()> next) {
  ui::animate(
      {.seconds = seconds, .curve = ui::kEaseOut},
      [&] { disc_->setTransform(QTransform::fromScale(scale, scale)); },
      weakly([this, next = std::move(next)](bool) {
        if (progress_ == kFull) next();
      }));
}

void ZVGaugeView::showDots(bool shows) {
  dots_->setHidden(!shows);
  setNeedsDisplay();
  if (!shows) return ui::stopPlaying(*dots_, kRotation);
  ui::play(*dots_, kRotation, ui::KeyAnimation::turning(20));
}
