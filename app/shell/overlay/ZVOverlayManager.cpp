#include "app/shell/overlay/ZVOverlayManager.h"

#include "app/account/CloudSettingManager.h"
#include "app/account/ZVLoginManager.h"
#include "app/common/NotificationNames.h"
#include "app/common/ZVNotification.h"
#include "app/shell/Features.h"
#include "base/Process.h"
#include "platform/ui/motion/Animate.h"
#include "platform/ui/view/Screen.h"

namespace {

constexpr double kFadeSeconds = 0.3;

ZVOverlayStageDelegate& stageOf(const ui::PagePtr& page) {
  return dynamic_cast<ZVOverlayStageDelegate&>(*page);
}

bool shouldShowScreenLock() {
  return !CloudSettingManager::sharedManager()->screenLockStr().isNull();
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
  if (overLayVcs_.empty()) return false;
  showOverlayWindow();
  return true;
}

void ZVOverlayManager::showOverlayWindow() {
  const ui::PagePtr root = overLayVcs_.front();
  stageOf(root).setCompleteHandler([this] { hideOverlayWindow(); });
  overlayWindow_->setRootController(root);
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
  ZVNotification::postNotificationName(kZVOverlayWindowWillHidden, nullptr);
}

void ZVOverlayManager::preloadFinished(ZVPreloadJob job) {
  preloadObjs_.erase(job);
}
