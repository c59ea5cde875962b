#pragma once

#include "app/shell/splash/ZVSplashScreenViewController.h"

/// Keeps the launch page up until the start-up work is done, but no longer than its countdown. Main
/// thread.
class ZVPreloadBlockViewController final : public ZVSplashScreenViewController {
 public:
  ZVPreloadBlockViewController();

  void preLoadFinished();

  ZVOverlayStage overlayStage() const override { return ZVOverlayStage::preload; }
  void viewDidLoad() override;
  void viewDidAppear(bool animated) override;

 private:
  bool isPreloadFinished_ = false;
};
