#pragma once

#include "app/shell/splash/ZVSplashScreenViewController.h"
#include "platform/ui/controls/PageControl.h"
#include "platform/ui/lists/ScrollView.h"

/// Three pictures to swipe through, with a start button on the last one. Main thread.
/// The app does not use it yet.
class ZVUserGuideViewController final : public ZVSplashScreenViewController,
                                        public ui::ScrollDelegate {
 public:
  ZVUserGuideViewController() : ZVSplashScreenViewController(nullptr, 0) {}

  ZVOverlayStage overlayStage() const override { return ZVOverlayStage::userGuide; }
  void viewDidLoad() override;
  void viewDidAppear(bool animated) override;

 private:
  bool autoDismiss() const override { return false; }
  void didScroll(ui::ScrollView& scrollView) override;
  void addStartButton(ui::View& lastPage);

  const std::shared_ptr<ui::PageControl> pageControl_ = std::make_shared<ui::PageControl>();
};
