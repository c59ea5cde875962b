#include "app/features/lock/screen/ZVVerifyScreenLockViewController.h"

#include "app/common/NotificationNames.h"
#include "app/features/lock/screen/PinEntryView.h"
#include "app/features/lock/screen/ScreenLock.h"
#include "app/services/account/ZVLoginManager.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/desk/FingerprintPrompt.h"
#include "platform/events/Application.h"
#include "platform/ui/view/ImageView.h"

namespace {

using Fingerprint = ZVFingerprintLockViewController;

constexpr double kPromptDelaySeconds = 0.2;
constexpr double kLogoHeight = 80;

}  // namespace

ZVVerifyScreenLockViewController::ZVVerifyScreenLockViewController()
    : check_(lock::PinCheck::Door::entry, *this, weakly([this] { userLogout(); })) {}

void ZVVerifyScreenLockViewController::setCompleteHandler(std::function<void()> handler) {
  completeHandler_ = std::move(handler);
}

void ZVVerifyScreenLockViewController::viewDidLoad() {
  addBackground();
  const auto completed = [this](const QString& pin) {
    if (check_.accepts(pin, *entry_)) passwordEnterSuccess();
  };
  const auto forgotten = [this] { lock::askToGiveUpPin(*this, weakly([this] { userLogout(); })); };
  entry_ = lock::PinEntryView::addTo(*view(), {.prompt = "请输入屏幕锁密码",
                                               .promptColor = Qt::white,
                                               .promptTop = view()->height() > 480 ? 83. : 64.,
                                               .dotsGap = 16,
                                               .bottomRoom = 44,
                                               .completed = weakly(completed),
                                               .forgotten = weakly(forgotten)});
  observer_.observe(platform::kApplicationDidBecomeActive, [this](const auto&) { resume(); });
  // A link closes all alerts, the final one too.
  observer_.observe(kZVWillOpenUrlPage,
                    [this](const auto&) { calls_.later("resume", 0, [this] { resume(); }); });
  // Not before: until then the user's pages lie below.
  observer_.observe(kLogoutFinishedNotification, [this](const auto&) { complete(); });
  if (lock::isSignOutDue()) userLogout();
}

void ZVVerifyScreenLockViewController::addBackground() {
  view()->setBackgroundColor(Qt::black);
  const auto wall = std::make_shared<ui::ImageView>(ui::Image::named("bg_screenlock.png"));
  wall->setContentMode(ui::ContentMode::fill);
  wall->setClips(true);
  const auto veil = std::make_shared<ui::View>();
  veil->setBackgroundColor(QColor(229, 229, 229, 51));
  for (const ui::ViewPtr& layer : {ui::ViewPtr(wall), veil}) {
    view()->add(layer)->setFrame(view()->bounds());
    layer->setResizing(ui::kFills);
  }
  const auto logo =
      veil->add(std::make_shared<ui::ImageView>(ui::Image::named("logo_zelvar_screenlock.png")));
  logo->setContentMode(ui::ContentMode::center);
  logo->setFrame({0, 8, view()->width(), kLogoHeight});
  logo->setResizing(ui::kFlexibleWidth);
}

void ZVVerifyScreenLockViewController::overlayWillAppear() {
  if (state_ != State::waitingForOverlay) return;
  state_ = State::shown;
  check_.refuseIfExhausted(*entry_);
  calls_.later("prompt", kPromptDelaySeconds, [this] { checkZVFingerLock(); });
}

void ZVVerifyScreenLockViewController::resume() {
  if (state_ != State::shown) return;
  check_.refuseIfExhausted(*entry_);
  checkZVFingerLock();
}

void ZVVerifyScreenLockViewController::checkZVFingerLock() {
  const bool isActive =
      platform::Application::shared()->state() == platform::Application::State::active;
  if (state_ != State::shown || !isActive || prompt_ || hasLeftPrompt_) return;
  if (Fingerprint::isOpenFingerprintLock()) prompt_ = Fingerprint::showFingerpointAlert(this);
}

void ZVVerifyScreenLockViewController::didFinishedFingerprintUnlock(Result result) {
  prompt_ = nullptr;
  switch (result) {
    case Result::accepted:
      return passwordEnterSuccess();
    case Result::left:
      hasLeftPrompt_ = true;
      return ZVMessageTip::warnning("切换到数字屏幕锁,请继续输入密码解锁");
    case Result::failed:
      return ZVMessageTip::warnning("指纹验证失败,请输入屏幕锁密码");
    case Result::interrupted:
      return checkZVFingerLock();  // else once the app is active again
  }
}

void ZVVerifyScreenLockViewController::passwordEnterSuccess() {
  if (state_ == State::signingOut || state_ == State::done) return;
  lock::resetAllCounts();
  complete();
}

void ZVVerifyScreenLockViewController::userLogout() {
  if (state_ == State::signingOut || state_ == State::done) return;
  state_ = State::signingOut;
  entry_->block();
  lock::signOut();
}

void ZVVerifyScreenLockViewController::complete() {
  state_ = State::done;
  entry_->block();
  if (prompt_) prompt_->cancel();
  if (const auto handler = std::exchange(completeHandler_, {})) handler();
}
