#include "platform/ui/pages/ProgressOverlay.h"

#include <algorithm>
#include <cmath>

#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Label.h"
#include "platform/ui/view/Screen.h"

namespace ui {
namespace {

constexpr double kMargin = 20;
constexpr double kLineGap = 10;

}  // namespace

ProgressOverlay::ProgressOverlay(const QRectF& frame)
    : View(frame.isEmpty() ? Screen::main().bounds() : frame),
      box_(add(std::make_shared<View>())),
      details_(box_->add(std::make_shared<Label>(QString(), boldFont(16), Qt::white))) {
  setTakesTouches(false);
  setAlpha(0);
  box_->setBackgroundColor(QColor(20, 22, 26, 230));
  box_->setCornerRadius(10);
  details_->setAlignment(Qt::AlignHCenter);
  details_->setLines(0);
  details_->setBalanced(true);
}

void ProgressOverlay::setCustomView(ViewPtr view) {
  if (custom_) custom_->removeFromParent();
  custom_ = std::move(view);
  if (custom_) box_->add(custom_);
  setNeedsLayout();
}
void ProgressOverlay::setDetails(const QString& details) {
  details_->setText(details);
  setNeedsLayout();
}
void ProgressOverlay::layout() {
  const double room = std::max(width() * 0.8 - 2 * kMargin, 40.0);
  double widest = 0;
  double y = kMargin;
  const std::array<View*, 2> parts{custom_.get(), details_.get()};
  std::array<QSizeF, 2> sizes;
  for (size_t i = 0; i < parts.size(); ++i) {
    if (!parts[i]) continue;
    sizes[i] = i == 0 && !parts[i]->size().isEmpty() ? parts[i]->size()
                                                     : parts[i]->sizeThatFits({room, 0});
    widest = std::max(widest, sizes[i].width());
  }
  const double boxWidth = std::ceil(std::max(widest + 2 * kMargin, 80.0));
  for (size_t i = 0; i < parts.size(); ++i) {
    if (!parts[i] || sizes[i].isEmpty()) continue;
    parts[i]->setFrame(QRectF(QPointF(std::round(boxWidth - sizes[i].width()) / 2, y), sizes[i]));
    y += sizes[i].height() + kLineGap;
  }
  const double boxHeight = std::ceil(std::max(y - kLineGap + kMargin, 60.0));
  box_->setFrame(QRectF(std::round((width() - boxWidth) / 2),
                        std::round((height() - boxHeight) / 2), boxWidth, boxHeight));
}

void ProgressOverlay::show(bool animated) {
  ++round_;
  shown_ = true;
  animated ? animate(0.2, [this] { setAlpha(1); }) : setAlpha(1);
}

void ProgressOverlay::hide(bool animated, double afterSeconds) {
  const int round = ++round_;
  const auto fade = weakly([this, round, animated] {
    if (round != round_ || !shown_) return;
    if (!animated) {
      setAlpha(0);
      return finishHiding();
    }
    animate(
        0.3, [this] { setAlpha(0); }, weakly([this, round](bool) {
          if (round == round_) finishHiding();
        }));
  });
  if (afterSeconds <= 0) return std::function<void()>(fade)();
  base::mainExecutor()->postAfter(base::Millis(std::llround(afterSeconds * 1000)), fade);
}

void ProgressOverlay::finishHiding() {
  shown_ = false;
  if (const auto gone = gone_) gone();
}

}  // namespace ui
