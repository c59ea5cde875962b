#include "platform/ui/controls/Switch.h"

#include "platform/ui/Calls.h"
#include "platform/ui/motion/Animate.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Theme.h"

namespace ui {
namespace {

/// A white disc with a soft edge, so that it stands out on both colours.
class Knob final : public View {
 public:
  void paint(QPainter& painter, const QRectF& rect) override {
    const QRectF disc = rect.adjusted(2, 2, -2, -2);
    for (int i = 3; i > 0; --i) {
      const double d = i * 0.7;
      fillRounded(painter, disc.adjusted(-d, -d + 1, d, d + 1), 20, QColor(0, 0, 0, 12));
    }
    fillRounded(painter, disc, disc.height() / 2, Qt::white);
  }
};

}  // namespace

Switch::Switch() : track_(add(std::make_shared<View>())), knob_(add(std::make_shared<Knob>())) {
  setFrame(QRectF(0, 0, 51, 31));
  setTakesDoubleClicks(false);
  track_->setTakesTouches(false);
  knob_->setTakesTouches(false);
  track_->setCornerRadius(15.5);
}

void Switch::setOn(bool on, bool animated) {
  if (on == on_) return;
  on_ = on;
  if (animated && window()) {
    animate(0.2, [this] { place(); });
  } else {
    place();
  }
}

void Switch::place() {
  track_->setFrame(QRectF(0, (height() - 31) / 2, 51, 31));
  track_->setBackgroundColor(on_ ? tintColor() : Theme::pressed);
  knob_->setFrame(QRectF(on_ ? 20 : 0, (height() - 31) / 2, 31, 31));
}

void Switch::layout() {
  place();
}

void Switch::endTracking(const Touch&) {
  setOn(!on_, true);
  Calls::current().send(*this, ControlEvent::valueChanged);
}

void Switch::stateChanged() {
  setAlpha(isEnabled() ? 1 : 0.5);
}

}  // namespace ui
