#pragma once

#include "platform/ui/pages/Transition.h"
#include "platform/ui/view/ImageView.h"

/// One pop by a downward drag: the picture follows the finger and shrinks while its page fades,
/// then it lands on the page below or springs back. Main thread.
class PullDownTransition final : public ui::Animator {
 public:
  /// The picture is a view of the page that closes.
  explicit PullDownTransition(std::shared_ptr<ui::ImageView> picture);

  const std::shared_ptr<ui::PercentDriven>& interaction() const { return interaction_; }
  void follow(QPointF translation, double pageHeight);
  void finish();
  void cancel();

  double duration() const override;
  void animate(const std::shared_ptr<ui::TransitionContext>& context) override;

 private:
  /// The parts of the page that do not hold the picture.
  std::vector<ui::ViewPtr> controlsOf(const ui::View& page) const;

  const std::shared_ptr<ui::ImageView> picture_;
  const QRectF startFrame_;
  const QTransform startTransform_;
  const std::shared_ptr<ui::PercentDriven> interaction_ = std::make_shared<ui::PercentDriven>();
  ui::Weak<ui::ViewController> destination_;
};
