#include "app/shell/splash/ZVSplashScreenViewController.h"

#include "app/routes/Link.h"
#include "app/routes/Routes.h"
#include "app/services/account/TrustedLinks.h"
#include "app/shared/screens/web/WebViewController.h"
#include "app/shared/views/bars/ZVCustomNavigationBar.h"
#include "app/shared/views/drawing/ImageResize.h"
#include "platform/ui/layout/Pin.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/ImageView.h"

ZVSplashScreenViewController::ZVSplashScreenViewController(
    std::shared_ptr<ZVLocalSplashPolicy> info, double dismissSec)
    : info_(std::move(info)), dismissSec_(dismissSec) {}

std::shared_ptr<ZVSplashPolicy> ZVSplashScreenViewController::splashPolicy() const {
  return std::dynamic_pointer_cast<ZVSplashPolicy>(info_);
}

void ZVSplashScreenViewController::viewDidLoad() {
  view()->setBackgroundColor(Qt::white);
  const auto picture = view()->add(std::make_shared<ui::ImageView>(info_->splashImage()));
  picture->setContentMode(ui::ContentMode::fill);
  picture->setClips(true);
  ui::Pin(picture).edges();

  closeButton_ = view()->add(std::make_shared<ui::Button>("跳过", weakly([this](ui::Control&) {
                                                            count(&ZVSplashPolicyStat::shutCount);
                                                            end();
                                                          })));
  closeButton_->setBackgroundImage(autoResizableImage(ui::Image::named("bnt_")));
  closeButton_->setFont(ui::systemFont(13));
  closeButton_->setTitleColor(Qt::white);
  ui::Pin(closeButton_).top(20).right(20).size({64, 30});
}

void ZVSplashScreenViewController::viewDidAppear(bool) {
  // Closing the link's page uncovers this one again.
  if (std::exchange(hasAppeared_, true)) return end();
  count(&ZVSplashPolicyStat::showCount);
  if (!autoDismiss()) return;

  const auto seconds = static_cast<int64_t>(std::max(info_->showDuration(), dismissSec_));
  showTimer_.repeat(
      1,
      [tick = weakly([this](int64_t left) { setCountdown(left); }), left = seconds]() mutable {
        tick(left--);
      },
      platform::Timer::First::atOnce);
}

void ZVSplashScreenViewController::setCountdown(int64_t seconds) {
  if (closeButton_) closeButton_->setTitle(QStringLiteral("%1 跳过").arg(seconds));
  if (seconds <= 1) end();
}

void ZVSplashScreenViewController::count(int32_t ZVSplashPolicyStat::*counter) {
  if (const auto policy = splashPolicy(); policy && !hasEnded_) {
    ++(policy->splashPolicyStat().*counter);
  }
}

void ZVSplashScreenViewController::touchesBegan(const ui::Touch&) {
  const auto policy = splashPolicy();
  if (!policy || policy->targetUrl().isEmpty() || presented() || hasEnded_) return;
  openLink(policy->targetUrl());
}

void ZVSplashScreenViewController::openLink(const QString& link) {
  // Null for anything but a web address.
  const platform::Url url = account::withUserStateIfTrusted(platform::Url(link));
  const auto page = WebViewController::viewControllerWithUserInfos({{"url", url.text()}});
  if (!page) return;

  count(&ZVSplashPolicyStat::clickCount);
  // Over the screen lock. The link may hold the user's key, so its page waits for the unlock.
  if (parent()) {
    routes::open(*this, route::Link{link, ZVTransitionType::modal});
    return end();
  }
  showTimer_.cancel();
  page->navigationItem()->setRightItem(
      ui::BarItem::text("进入Zelvar", weakly([this](ui::BarItem&) { end(); })));
  present(std::make_shared<ui::NavigationController>(page, std::make_shared<BlurNavigationBar>()),
          true);
}

void ZVSplashScreenViewController::end() {
  if (std::exchange(hasEnded_, true)) return;
  const auto self = ui::strong(this);
  showTimer_.cancel();
  if (ended) ended(*this);
  if (presented()) dismiss(false);
  if (completeHandler_) {
    completeHandler_();
  } else {
    removeFromParent();
  }
}
