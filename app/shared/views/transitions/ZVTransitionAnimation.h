#pragma once

#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/touch/PanGesture.h"

class PullDownTransition;

/// The navigation delegate while a stack holds a page with a transition style: chooses between
/// zoom, cross-fade and pull-down, and follows the pull-down gesture. Main thread.
class ZVTransitionAnimation final : public ui::NavigationDelegate {
 public:
  /// In seconds, for every style.
  static constexpr double kDuration = 0.4;

  static const std::shared_ptr<ZVTransitionAnimation>& instance();

  void downPanGestureRecognizerDidClick(ui::ViewController& page, ui::PanGesture& pan);

  std::shared_ptr<ui::Animator> animatorFor(ui::NavigationController&,
                                            ui::NavigationOperation operation,
                                            ui::ViewController& from,
                                            ui::ViewController& to) override;
  std::shared_ptr<ui::PercentDriven> interactionFor(ui::NavigationController&,
                                                    ui::Animator& animator) override;
  void didShowPage(ui::NavigationController& navigation, ui::ViewController&, bool) override;

 private:
  void beginPull(ui::ViewController& page);

  std::shared_ptr<PullDownTransition> pull_;  // while the finger is down
};
