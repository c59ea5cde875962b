#pragma once

#include <functional>
#include <memory>

#include "platform/ui/motion/Animate.h"
#include "platform/ui/pages/ViewController.h"

namespace ui {

/// One change from a page to another, as its animator sees it.
class TransitionContext {
 public:
  virtual ~TransitionContext() = default;
  /// Holds the leaving page's view; put the coming one in. The moving pictures go here too.
  virtual View& container() = 0;
  virtual ViewController& from() = 0;
  virtual ViewController& to() = 0;
  virtual QRectF finalFrame() const = 0;
  virtual bool isInteractive() const = 0;
  virtual bool isCancelled() const = 0;
  /// Must be called once, with !isCancelled() as a rule.
  virtual void complete(bool finished) = 0;
};

class Animator {
 public:
  virtual ~Animator() = default;
  virtual double duration() const = 0;
  /// Moves with animate(); during a drag those movements follow the percentage.
  virtual void animate(const std::shared_ptr<TransitionContext>& context) = 0;
};

/// A transition that follows the finger. Give it to the navigation controller through its delegate,
/// then update it, then finish or cancel.
class PercentDriven : public Object {
 public:
  void update(double percent);
  double percent() const { return percent_; }
  double duration() const { return duration_; }
  /// Plays the rest.
  void finish();
  /// Plays back; the old page stays.
  void cancel();

 private:
  friend class PageTransition;
  void start(std::shared_ptr<Timeline> timeline, double duration, std::function<void()> cancelled);

  std::shared_ptr<Timeline> timeline_;
  std::function<void()> cancelled_;
  double percent_ = 0;
  double duration_ = 0;
  bool over_ = false;
};

}  // namespace ui
