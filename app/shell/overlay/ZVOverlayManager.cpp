#include "app/shell/overlay/ZVOverlayManager.h"

#include "app/common/NotificationNames.h"
#include "app/common/ZVNotification.h"
#include "app/services/account/CloudSettingManager.h"
#include "app/services/account/ZVLoginManager.h"
#include "app/shell/Features.h"
#include "base/Process.h"
#include "platform/ui/motion/Animate.h"
#include "platform/ui/pages/Keys.h"
#include "platform/ui/text/TextInput.h"
#include "platform/ui/view/Screen.h"

namespace {

constexpr double kFadeSeconds = 0.3;
constexpr double kSplashSeconds = 3;

ZVOverlayStageDelegate& stageOf(const ui::PagePtr& page) {
  return dynamic_cast<ZVOverlayStageDelegate&>(*page);
}

bool shouldShowScreenLock() {
  const auto& settings = CloudSettingManager::sharedManager();
  // The mark outlives the PIN until the sign-out has finished.
  return !settings->screenLockStr().isNull() || settings->screenLockLimitReached();
}

}  // namespace

const std::shared_ptr<ZVOverlayManager>& ZVOverlayManager::sharedInstance() {
  return base::shared<ZVOverlayManager>();
}

ZVOverlayManager::ZVOverlayManager() : overlayWindow_(std::make_shared<ui::Window>()) {
  overlayWindow_->setLevel(ui::WindowLevel::alert);
}

ZVOverlayStageDelegate* ZVOverlayManager::top() const {
  return overLayVcs_.empty() ? nullptr : &stageOf(overLayVcs_.back());
}

ZVOverlayStage ZVOverlayManager::stage() const {
  return top() ? top()->overlayStage() : ZVOverlayStage::none;
}

bool ZVOverlayManager::showOverlayWindowIfNeeded(ZVOverlayReason reason) {
  // Else the app could leave the front unlocked while the last lock is still fading.
  if (fade_ != 0) finishHiding();
  if (isOverlayWindowShowing()) return false;

  const bool isAutoLogin = ZVLoginManager::sharedInstance()->isAutoLogin();
  const bool locks = reason == ZVOverlayReason::resignActive || isAutoLogin;
  if (locks && shouldShowScreenLock()) overLayVcs_.push_back(shell::features().screenLock());
  if (isAutoLogin && reason == ZVOverlayReason::mainWillAppear) pushStartPage();
  if (overLayVcs_.empty()) {
    campaign_.refreshOnce();
    return false;
  }
  showOverlayWindow();
  return true;
}

void ZVOverlayManager::lockIfNeeded() {
  if (shouldShowScreenLock()) showOverlayWindowIfNeeded(ZVOverlayReason::resignActive);
}

std::shared_ptr<ZVSplashScreenViewController> ZVOverlayManager::makeStartPage() {
  if (const auto policy = splashHasShown_ ? nullptr : campaign_.availableSplashScreenInfo()) {
    splashHasShown_ = true;
    return std::make_shared<ZVSplashScreenViewController>(policy, kSplashSeconds);
  }
  if (preloadObjs_.empty()) return nullptr;
  auto page = std::make_shared<ZVPreloadBlockViewController>();
  preloadVc_ = page;
  return page;
}

void ZVOverlayManager::pushStartPage() {
  const auto page = makeStartPage();
  if (!page) return;
  page->ended = [this](const auto& ended) { popOverLayVcs(ended); };
  if (!overLayVcs_.empty()) {
    ui::ViewController& lock = *overLayVcs_.front();
    lock.addChild(page);
    lock.view()->add(page->view())->setFrame(lock.view()->bounds());
  }
  overLayVcs_.push_back(page);
}

void ZVOverlayManager::popOverLayVcs(const ZVSplashScreenViewController& page) {
  std::erase_if(overLayVcs_, [&](const ui::PagePtr& other) { return other.get() == &page; });
  if (top()) top()->overlayWillAppear();
  if (const auto policy = page.splashPolicy()) {
    campaign_.didShow(policy);
  } else {
    // Else a phone that always starts with the preload page would never learn of a campaign.
    campaign_.refreshOnce();
  }
}

void ZVOverlayManager::showOverlayWindow() {
  const ui::PagePtr root = overLayVcs_.front();
  stageOf(root).setCompleteHandler([this] { hideOverlayWindow(); });
  overlayWindow_->setRootController(root);
  if (ui::TextInput* const input = ui::TextInput::current()) {
    typedInto_ = ui::strong(&input->inputView());
  }
  ui::Screen::main().endEditing();
  overlayWindow_->setHidden(false);
  top()->overlayWillAppear();
}

void ZVOverlayManager::hideOverlayWindow() {
  if (!isOverlayWindowShowing() || fade_ != 0) return;
  fade_ = ++lastFade_;
  overlayWindow_->setTakesTouches(false);
  ui::animate(
      kFadeSeconds, [this] { overlayWindow_->setAlpha(0); },
      [this, fade = fade_](bool) {
        if (fade_ == fade) finishHiding();
      });
}

void ZVOverlayManager::finishHiding() {
  fade_ = 0;
  overlayWindow_->stopAnimations();
  overlayWindow_->setHidden(true);
  overlayWindow_->setRootController(nullptr);
  overlayWindow_->setTakesTouches(true);
  overlayWindow_->setAlpha(1);
  overLayVcs_.clear();
  giveKeyboardBack();
  ZVNotification::postNotificationName(kZVOverlayWindowWillHidden, nullptr);
}

/// A link may have closed the field's page, or an alert may have come over it.
void ZVOverlayManager::giveKeyboardBack() {
  const ui::ViewPtr field = std::exchange(typedInto_, {}).lock();
  if (!field || !field->window() || ui::Screen::main().focus()) return;
  dynamic_cast<ui::TextInput&>(*field).becomeFocus();
  if (ui::isFocusCovered()) ui::Screen::main().endEditing();
}

void ZVOverlayManager::preloadFinished(ZVPreloadJob job) {
  preloadObjs_.erase(job);
  if (const auto page = preloadVc_.lock(); page && preloadObjs_.empty()) page->preLoadFinished();
}
