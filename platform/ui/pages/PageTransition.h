#pragma once

#include "platform/ui/pages/NavigationController.h"

namespace ui {

/// One animated push or pop, from the change of the stack to the last appear call.
class PageTransition final : public TransitionContext,
                             public std::enable_shared_from_this<PageTransition> {
 public:
  PageTransition(NavigationController& navigation, PagePtr from, PagePtr to,
                 std::vector<PagePtr> leaving, std::vector<PagePtr> before,
                 NavigationOperation operation);

  void run(std::shared_ptr<Animator> animator, std::shared_ptr<PercentDriven> interaction);
  /// Ends it where it stands, because something else must happen now.
  void hurry();

  View& container() override { return *container_; }
  ViewController& from() override { return *from_; }
  ViewController& to() override { return *to_; }
  QRectF finalFrame() const override { return finalFrame_; }
  bool isInteractive() const override { return interaction_ != nullptr; }
  bool isCancelled() const override { return cancelled_; }
  void complete(bool finished) override;

 private:
  void moveBars();

  Weak<NavigationController> navigation_;
  ViewPtr container_;
  PagePtr from_;
  PagePtr to_;
  std::vector<PagePtr> leaving_;
  std::vector<PagePtr> before_;  // the stack, if it is cancelled
  NavigationOperation operation_;
  QRectF finalFrame_;
  std::shared_ptr<Animator> animator_;
  std::shared_ptr<PercentDriven> interaction_;
  bool cancelled_ = false;
  bool over_ = false;
};

/// The movement that users know: the new page comes from the right over the old one.
class SlideAnimator final : public Animator {
 public:
  explicit SlideAnimator(bool forward) : forward_(forward) {}
  double duration() const override { return 0.35; }
  void animate(const std::shared_ptr<TransitionContext>& context) override;

 private:
  bool forward_;
};

}  // namespace ui
