#include "app/features/preview/media/PlayerBar.h"

#include <algorithm>

#include "app/common/text/ShortTexts.h"
#include "app/shared/views/Colors.h"
#include "platform/ui/touch/LongPressGesture.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Fonts.h"

namespace {

constexpr double kLabelWidth = 48;
constexpr double kKnobRadius = 7;
constexpr double kLineHeight = 3;

std::shared_ptr<ui::Label> makeTimeLabel() {
  const auto label = std::make_shared<ui::Label>(QString(), ui::systemFont(12), Qt::white);
  label->setAlignment(Qt::AlignHCenter);
  return label;
}

QString textOf(double seconds) {
  return formatedDurationTime(static_cast<uint64_t>(std::max(seconds, 0.0) * 1000));
}

}  // namespace

/// Its gesture begins at the first touch, before the preview could take a drag for a page turn.
class PlayerBar::Track final : public ui::View {
 public:
  Track() { addGesture(press); }

  double value() const { return value_; }
  void setValue(double value) { repaint(value_, std::clamp(value, 0.0, 1.0)); }
  void followFinger() { setValue((press->location(this).x() - kKnobRadius) / line().width()); }

  void paint(QPainter& painter, const QRectF&) override {
    QRectF played = line();
    played.setWidth(played.width() * value_);
    ui::fillRounded(painter, line(), kLineHeight / 2, QColor(255, 255, 255, 80));
    ui::fillRounded(painter, played, kLineHeight / 2, colors::previewBar);
    const QRectF knob(played.right() - kKnobRadius, height() / 2 - kKnobRadius, 2 * kKnobRadius,
                      2 * kKnobRadius);
    ui::fillRounded(painter, knob, kKnobRadius, Qt::white);
  }

  const std::shared_ptr<ui::LongPressGesture> press = std::make_shared<ui::LongPressGesture>(0);

 private:
  QRectF line() const {
    return {kKnobRadius, (height() - kLineHeight) / 2, width() - 2 * kKnobRadius, kLineHeight};
  }

  double value_ = 0;
};

PlayerBar::PlayerBar(std::function<void()> toggle, std::function<void(double)> seek)
    : button_(add(std::make_shared<ui::Button>(ui::Image::named("player_ic_play"),
                                               [toggle](ui::Control&) { toggle(); }))),
      positionLabel_(add(makeTimeLabel())),
      track_(add(std::make_shared<Track>())),
      durationLabel_(add(makeTimeLabel())) {
  setBackgroundColor(colors::veil);
  button_->setImage(ui::Image::named("player_ic_pause"), ui::ButtonState::selected);
  track_->press->addTarget([this, seek](ui::Gesture& press) {
    if (duration_ <= 0) return;
    track_->followFinger();
    showPosition();
    if (press.state() == ui::GestureState::ended) seek(track_->value() * duration_);
  });
}

void PlayerBar::show(bool isPlaying, double position, double duration) {
  duration_ = duration;
  button_->setSelected(isPlaying);
  durationLabel_->setText(textOf(duration));
  if (track_->press->isRunning()) return;
  track_->setValue(duration > 0 ? position / duration : 0);
  positionLabel_->setText(textOf(position));
}

void PlayerBar::showPosition() {
  positionLabel_->setText(textOf(track_->value() * duration_));
}

void PlayerBar::layout() {
  button_->setFrame({4, 0, kHeight, kHeight});
  positionLabel_->setFrame({kHeight, 0, kLabelWidth, kHeight});
  durationLabel_->setFrame({width() - kLabelWidth - 4, 0, kLabelWidth, kHeight});
  track_->setFrame(
      QRectF(positionLabel_->frame().topRight(), durationLabel_->frame().bottomLeft()));
}
