#pragma once

#include "app/routes/ZVOverlayStageDelegate.h"
#include "app/services/notices/ZVSplashPolicy.h"
#include "platform/foundation/queues/Timer.h"
#include "platform/ui/controls/Button.h"
#include "platform/ui/pages/ViewController.h"

/// Covers the app with a campaign's picture until its countdown ends or the user skips it; a tap
/// opens the campaign's link. Raises the campaign's counts. The base of the other pages that end
/// themselves in the overlay window. Main thread.
class ZVSplashScreenViewController : public ui::ViewController, public ZVOverlayStageDelegate {
 public:
  /// The countdown starts from the record's duration, but from no less than `dismissSec`.
  ZVSplashScreenViewController(std::shared_ptr<ZVLocalSplashPolicy> info, double dismissSec);

  /// Called once when the page ends, before the complete handler.
  std::function<void(ZVSplashScreenViewController&)> ended;

  ZVOverlayStage overlayStage() const override { return ZVOverlayStage::splash; }
  /// Without one, the page takes itself off its parent when it ends.
  void setCompleteHandler(std::function<void()> handler) override { completeHandler_ = handler; }
  /// Null unless the page shows a campaign.
  std::shared_ptr<ZVSplashPolicy> splashPolicy() const;

  void viewDidLoad() override;
  void viewDidAppear(bool animated) override;
  void viewDidDisappear(bool) override { showTimer_.cancel(); }
  void touchesBegan(const ui::Touch&) override;

 protected:
  virtual bool autoDismiss() const { return true; }
  /// A second call does nothing.
  void end();

 private:
  void count(int32_t ZVSplashPolicyStat::*counter);
  void setCountdown(int64_t seconds);
  void openLink(const QString& link);

  const std::shared_ptr<ZVLocalSplashPolicy> info_;
  const double dismissSec_;
  std::function<void()> completeHandler_;
  std::shared_ptr<ui::Button> closeButton_;
  platform::Timer showTimer_;
  bool hasAppeared_ = false;
  bool hasEnded_ = false;
};
