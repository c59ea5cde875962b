#include "app/shared/views/messages/ZVMessageTip.h"

#include "app/common/NotificationNames.h"
#include "app/shared/views/messages/XKActivityIndicatorView.h"
#include "base/Executor.h"
#include "base/Process.h"
#include "platform/events/Application.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Screen.h"
#include "sdk/patch/runtime/Stubs.h"

namespace {

constexpr double kShownSeconds = 2;
constexpr QRectF kSpinnerFrame(0, 0, 38, 38);

}  // namespace

void ZVMessageTip::onMain(std::function<void(ZVMessageTip&)> call) {
  base::postToMain([call = std::move(call)] { call(*base::shared<ZVMessageTip>()); });
}

void ZVMessageTip::success(const QString& text) {
  PATCHABLE_STATIC(ZVMessageTip, success, text);
  onMain([=](ZVMessageTip& tip) { tip.showForAWhile(text, "ico_tip_succcess"); });
}
void ZVMessageTip::error(const QString& text) {
  PATCHABLE_STATIC(ZVMessageTip, error, text);
  onMain([=](ZVMessageTip& tip) { tip.showForAWhile(text, "ico_tip_err"); });
}
void ZVMessageTip::warnning(const QString& text) {
  PATCHABLE_STATIC(ZVMessageTip, warnning, text);
  onMain([=](ZVMessageTip& tip) { tip.showForAWhile(text, "ico_tip_alert"); });
}
void ZVMessageTip::listError(const QString& text) {
  onMain([=](ZVMessageTip& tip) {
    const bool isTaken = tip.hud_->isShown() && !tip.owned_;
    if (!isTaken) tip.showForAWhile(text, "ico_tip_err");
  });
}
void ZVMessageTip::tip(const QString& text) {
  PATCHABLE_STATIC(ZVMessageTip, tip, text);
  onMain([=](ZVMessageTip& tip) { tip.showForAWhile(text, nullptr); });
}

void ZVMessageTip::loading(const QString& text, bool userInteractionEnabled) {
  onMain([=](ZVMessageTip& tip) { tip.showLoading(text, userInteractionEnabled); });
}

void ZVMessageTip::hide(bool animated) {
  onMain([=](ZVMessageTip& tip) { tip.hud_->hide(animated); });
}

void ZVMessageTip::rotate(int quarters) {
  onMain([=](ZVMessageTip& tip) { tip.hud_->setTransform(QTransform().rotate(90 * quarters)); });
}

void ZVMessageTip::showNotified() {
  base::shared<ZVMessageTip>();
}

ZVMessageTip::ZVMessageTip()
    : hudWindow_(std::make_shared<ui::Window>(ui::Screen::main().bounds())),
      hud_(hudWindow_->add(std::make_shared<ui::ProgressOverlay>(hudWindow_->bounds()))) {
  hud_->setGone([window = std::weak_ptr(hudWindow_)] {
    if (const auto shown = window.lock()) shown->setHidden(true);
  });
  observer_.observe(platform::kApplicationWillEnterForeground,
                    [this](const platform::Notification&) { appDidBecomeActive(); });
  const std::pair<QString, void (*)(const QString&)> told[] = {{kUserSuccessNotification, success},
                                                               {kUserErrorNotification, error},
                                                               {kUserHintNotification, tip}};
  for (const auto& [name, show] : told) {
    observer_.observe(name, [show = show](const platform::Notification& note) {
      show(note.value(kUserTextKey).toString());
    });
  }
}

void ZVMessageTip::showForAWhile(const QString& text, const char* imageName) {
  if (text.isEmpty()) return hud_->hide(true);
  const auto picture =
      imageName ? std::make_shared<ui::ImageView>(ui::Image::named(imageName)) : nullptr;
  hudWindow_->setLevel(ui::WindowLevel::alert);
  showHUD(text, picture, false);
  hud_->hide(true, kShownSeconds);
}

void ZVMessageTip::showLoading(const QString& text, bool userInteractionEnabled) {
  const auto spinner = std::make_shared<XKActivityIndicatorView>(kSpinnerFrame);
  spinner->setImageName("loading_content.png");
  spinner->startAnimating();
  // Below the screen lock: it belongs to the page beneath.
  hudWindow_->setLevel(ui::WindowLevel::waiting);
  showHUD(text, spinner, !userInteractionEnabled);
}

void ZVMessageTip::showHUD(const QString& text, const ui::ViewPtr& picture, bool takesTouches) {
  owned_ = nullptr;
  hudWindow_->setTakesTouches(takesTouches);
  hud_->setTakesTouches(takesTouches);
  // Showing it anew lifts it over a window that has come meanwhile, such as the screen lock.
  const auto& windows = ui::Screen::main().windows();
  if (!windows.empty() && windows.back() != hudWindow_) hudWindow_->setHidden(true);
  hudWindow_->setHidden(false);
  hud_->setDetails(text);
  hud_->setCustomView(picture);
  hud_->show(true);
}

void ZVMessageTip::appDidBecomeActive() {
  const auto spinner = std::dynamic_pointer_cast<XKActivityIndicatorView>(hud_->customView());
  if (!hud_->isShown() || !spinner) return;
  spinner->stopAnimating();
  spinner->startAnimating();
}
