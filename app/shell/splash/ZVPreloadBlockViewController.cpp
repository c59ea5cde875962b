#include "app/shell/splash/ZVPreloadBlockViewController.h"

#include "app/shell/splash/LaunchPage.h"

ZVPreloadBlockViewController::ZVPreloadBlockViewController()
    : ZVSplashScreenViewController(std::make_shared<ZVLocalSplashPolicy>(), 0) {}

void ZVPreloadBlockViewController::viewDidLoad() {
  const auto launchPage = std::make_shared<LaunchPage>();
  addChild(launchPage);
  view()->add(launchPage->view())->setFrame(view()->bounds());
}

void ZVPreloadBlockViewController::viewDidAppear(bool animated) {
  ZVSplashScreenViewController::viewDidAppear(animated);
  if (isPreloadFinished_) end();
}

void ZVPreloadBlockViewController::preLoadFinished() {
  isPreloadFinished_ = true;
  if (isVisible()) end();
}
