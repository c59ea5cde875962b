#include "app/features/login/LoginVerifyViewController.h"

#include "app/features/login/LoginControls.h"
#include "app/services/account/ZVLoginManager.h"
#include "app/shared/views/Colors.h"
#include "app/shared/views/controls/PaddingTextField.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "app/shared/views/transitions/CloudTransition.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/Steps.h"
#include "platform/ui/view/Fonts.h"

using namespace login;

namespace {

constexpr double kSecondsToReadFailure = 2;
constexpr double kPictureHeight = 72;

/// The server's picture, whatever its size, at the height of its box.
ui::Image fitted(const ui::Image& image) {
  return image ? ui::Image(image.pixels(), image.pixels().height() / kPictureHeight) : image;
}

}  // namespace

LoginVerifyViewController::LoginVerifyViewController(const ui::Image& verifyCodeImage)
    : LoginPage("输入验证码", QColor(246, 249, 251)),
      codeButton_(std::make_shared<ui::Button>(
          fitted(verifyCodeImage), weakly([this](ui::Control&) { refreshCodeAction(); }))),
      codeTextField_(boxedField("请输入图中的字符")) {}

void LoginVerifyViewController::viewDidLoad() {
  const auto hint = view()->add(std::make_shared<ui::Label>("为了您的帐号安全，本次登录需要验证",
                                                            ui::systemFont(14), colors::formText));
  acrossPage(hint).top(24);

  drawAsBox(*view()->add(codeButton_));
  ui::Pin(codeButton_).below(hint.get(), 14).left(kMargin).size({176, kPictureHeight});
  const auto refreshButton =
      view()->add(whiteButton("换一张", weakly([this] { refreshCodeAction(); })));
  ui::Pin(refreshButton)
      .below(hint.get(), 14)
      .after(codeButton_.get(), 12)
      .right(kMargin)
      .height(kPictureHeight);

  codeTextField_->setDelegate(this);
  acrossPage(view()->add(codeTextField_)).below(codeButton_.get(), 12).height(kControlHeight);

  const auto submitButton = view()->add(blueButton("提交", weakly([this] { submitAction(); })));
  acrossPage(submitButton).below(codeTextField_.get(), kMargin).height(kControlHeight);
}

void LoginVerifyViewController::viewDidAppear(bool) {
  observer_.removeAll();
  observer_.observe(kLoginFailedNotification, [this](const auto& note) { loginFailed(note); });
  codeTextField_->becomeFocus();
}

void LoginVerifyViewController::viewWillDisappear(bool) {
  observer_.removeAll();
  ZVMessageTip::hide(false);
}

void LoginVerifyViewController::viewDidDisappear(bool) {
  // The code has been used: the way back from the next step of the login leads past this page.
  platform::Queue::main().async(weakly([this] {
    const auto* const stack = navigationController();
    if (stack && stack->topPage() != this) removeViewControllerFromStack(*this);
  }));
}

void LoginVerifyViewController::refreshCodeAction() {
  if (closeTimer_.isActive() || !checkNetwork()) return;
  ZVLoginManager::sharedInstance()->fetchVerificationCodeWithCompletion(
      weakly([this](const ui::Image& image) { refreshVerificationCode(image); }));
}

void LoginVerifyViewController::submitAction() {
  if (closeTimer_.isActive()) return;
  if (codeTextField_->text().isEmpty()) return ZVMessageTip::tip("请输入验证码");
  if (!checkNetwork()) return;
  ZVMessageTip::loading();
  ZVLoginManager::sharedInstance()->submitVerificationCode(
      codeTextField_->text(), weakly([this](const ui::Image& image) { codeRefused(image); }));
}

void LoginVerifyViewController::refreshVerificationCode(const ui::Image& image) {
  ZVMessageTip::hide(true);
  codeTextField_->setText({});
  codeButton_->setImage(fitted(image));
}

void LoginVerifyViewController::codeRefused(const ui::Image& nextImage) {
  refreshVerificationCode(nextImage);
  ZVMessageTip::error("验证码错误，请重新输入");
}

void LoginVerifyViewController::loginFailed(const platform::Notification& failure) {
  showLoginFailure(failure);
  closeTimer_.once(kSecondsToReadFailure, weakly([this] { ui::pop(*this); }));
}
