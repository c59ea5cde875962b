#include "app/shared/views/controls/ZVSlider.h"

#include <algorithm>

#include "app/services/account/reports/ZVStatisticsReportManager.h"
#include "app/shared/views/drawing/ImageResize.h"
#include "base/Executor.h"
#include "platform/ui/touch/Touch.h"
#include "platform/ui/view/Fonts.h"

using ui::Label;

namespace {

constexpr double kBubbleHeight = 37;
constexpr double kSeconds = 0.25;
constexpr int kTouchCode = 32006;

}  // namespace

ZVSlider::ZVSlider(const QRectF& frame, bool isShowText)
    : contentView_(add(std::make_shared<ui::ImageView>())) {
  setFrame(frame);
  const double text = isShowText ? kZVSliderHighlightedMoreWidth : 0;
  contentView_->setImage(autoResizableImage(ui::Image::named("slider_bg")));
  contentView_->setFrame(QRectF(text, 0, width() - text, kBubbleHeight));

  const auto grip = std::make_shared<ui::ImageView>(ui::Image::named("slider_icon"));
  grip->setCenter({contentView_->width() - grip->width() / 2 - 4, kBubbleHeight / 2});
  grip->setResizing(ui::kFlexibleLeft | ui::kFlexibleTop | ui::kFlexibleBottom);
  contentView_->add(grip);

  if (isShowText) addDate();
  contentView_->setHidden(true);
  contentView_->setAlpha(0);
}

void ZVSlider::addDate() {
  monthLabel0_ = addLabel(9, 13, 23);
  monthLabel1_ = addLabel(23, 13, 23);
  monthLabel2_ = addLabel(37, 23, 23);
  monthLabel2_->setText(QStringLiteral("月"));
  dayAndYearLabel_ = addLabel(63, 37, 10);
  dayAndYearLabel_->setLines(2);
  dayAndYearLabel_->setAlignment(Qt::AlignLeft);
}

std::shared_ptr<Label> ZVSlider::addLabel(double x, double width, double fontSize) {
  const auto label =
      contentView_->add(std::make_shared<Label>(QString(), ui::systemFont(fontSize), Qt::black));
  label->setFrame(QRectF(x, 0, width, kBubbleHeight - 1));
  label->setAlignment(Qt::AlignHCenter);
  label->setTruncation(ui::Truncation::clip);
  label->setHidden(true);
  return label;
}

// --- Coming and going ---

void ZVSlider::showContentView() {
  isCancelDalayHidden_ = true;
  contentView_->setHidden(false);
  contentView_->setAlpha(1);
}

void ZVSlider::hideContentViewDelay(double seconds) {
  isCancelDalayHidden_ = false;
  const base::Millis delay(static_cast<int64_t>(seconds * 1000));
  base::mainExecutor()->postAfter(delay, weakly([this] { hide(); }));
}

void ZVSlider::hide() {
  const auto isWanted = [this] { return isCancelDalayHidden_ || isHighlighted(); };
  if (isWanted()) return;
  ui::animate(
      kSeconds, [this] { contentView_->setAlpha(0); }, weakly([this, isWanted](bool) {
        if (!isWanted()) contentView_->setHidden(true);
      }));
}

void ZVSlider::willMoveToWindow(ui::Window* window) {
  if (!window) hideContentViewWithDelay();
}

// --- Value ---

double ZVSlider::value() const {
  return travel() > 0 ? contentView_->frame().y() / travel() : 0;
}

void ZVSlider::setValue(double value) {
  QRectF frame = contentView_->frame();
  frame.moveTop(std::clamp(value, 0.0, 1.0) * std::max(travel(), 0.0));
  contentView_->setFrame(frame);
}

void ZVSlider::setValue(double value, bool animated) {
  ui::animate(animated ? kSeconds : 0, [&] { setValue(value); });
}

// --- The drag ---

ui::View* ZVSlider::hitTest(QPointF point) {
  const bool isOnBubble = !contentView_->isHidden() && contentView_->frame().contains(point);
  return isOnBubble ? Control::hitTest(point) : nullptr;
}

void ZVSlider::touchesBegan(const ui::Touch& touch) {
  reportTouch(kTouchCode);
  showContentView();
  setHighlighted(true);
  beginTrackingPoint_ = touch.in(this);
  beginTrackingCenter_ = contentView_->center();
  send(ui::ControlEvent::down);
}

void ZVSlider::touchesMoved(const ui::Touch& touch) {
  if (!isHighlighted() || contentView_->isHidden()) return;
  const double half = contentView_->height() / 2;
  const double y = touch.in(this).y() - beginTrackingPoint_.y() + beginTrackingCenter_.y();
  const double lowest = std::max(height() - half, half);
  contentView_->setCenter({contentView_->center().x(), std::clamp(y, half, lowest)});
  send(ui::ControlEvent::valueChanged);
}

void ZVSlider::endDrag() {
  hideContentViewWithDelay();
  setHighlighted(false);
  send(ui::ControlEvent::cancel);
}

void ZVSlider::setHighlighted(bool highlighted) {
  const bool changes = highlighted != isHighlighted();
  Control::setHighlighted(highlighted);
  if (changes && dayAndYearLabel_) widen(highlighted);
}

void ZVSlider::widen(bool wide) {
  for (const auto& label : {monthLabel0_, monthLabel1_, monthLabel2_, dayAndYearLabel_}) {
    label->setHidden(!wide);
  }
  ui::animate(kSeconds, [&] {
    QRectF frame = contentView_->frame();
    frame.setLeft(wide ? 0 : kZVSliderHighlightedMoreWidth);
    frame.setRight(width());
    contentView_->setFrame(frame);
  });
}
