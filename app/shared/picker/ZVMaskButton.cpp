#include "app/shared/picker/ZVMaskButton.h"

#include "app/shared/views/drawing/ViewAnimation.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/ui/motion/KeyAnimations.h"
#include "platform/ui/pages/ViewController.h"
#include "platform/ui/view/Window.h"

namespace {

constexpr double kShrinkSeconds = 0.08;
constexpr double kFlightSeconds = 0.76;

}  // namespace

ZVMaskButton::ZVMaskButton(const QRectF& frame) {
  setFrame(frame);
  onTap([this](ui::Control&) {
    platform::Queue::main().after(kFlightSeconds, weakly([this] { removeFromParent(); }));
  });
}

void ZVMaskButton::showWithLabel(const std::shared_ptr<ui::Label>& label, ui::View& target) {
  toView_ = target.parent();
  const QPointF to = target.convert(target.bounds().center(), this);
  const QRectF start = label->convert(label->bounds(), this);
  const QRectF square(start.right() - start.height(), start.y(), start.height(), start.height());
  add(label);
  label->setConstrained(false);
  label->setFrame(start);
  label->setText({});
  ui::animate(
      kShrinkSeconds, [&] { label->setFrame(square); },
      // Left in place after an interruption, the mask would block the whole window.
      weakly(
          [this, label, to](bool finished) { finished ? fly(*label, to) : removeFromParent(); }));
}

void ZVMaskButton::fly(const ui::View& from, QPointF to) {
  const auto dot = add(std::make_shared<ui::View>(from.frame()));
  dot->setCornerRadius(dot->height() / 2);
  dot->setTakesTouches(false);
  const QPointF start = dot->center();
  auto flight = ui::KeyAnimation::flight(start, {2 * start.x() / 3, to.y()}, to, kFlightSeconds);
  flight.finished = weakly([this](bool) { animationDidStop(); });
  ui::play(*dot, "uploadActionAnimation", std::move(flight));
  ui::play(*dot, "color",
           {.what = ui::KeyAnimation::What::color,
            .keys = {{.time = 0, .color = QColor(255, 0, 0, 0)}, {.time = 1, .color = Qt::red}},
            .seconds = kFlightSeconds,
            .staysAtEnd = true});
}

void ZVMaskButton::animationDidStop() {
  removeFromParent();
  if (const auto receiver = toView_.lock()) animationReboundEffect(*receiver);
}

void animationFromeLabel(const std::shared_ptr<ui::Label>& label, ui::View& target,
                         ui::ViewController& page) {
  ui::Window* const window = page.view()->window();
  if (!window) return;
  window->add(std::make_shared<ZVMaskButton>(window->bounds()))->showWithLabel(label, target);
}
