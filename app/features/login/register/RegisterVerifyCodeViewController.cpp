#include "app/features/login/register/RegisterVerifyCodeViewController.h"

#include "app/common/LogModules.h"
#include "app/features/login/LoginControls.h"
#include "app/features/login/register/RegisterPasswordViewController.h"
#include "app/shared/views/Colors.h"
#include "app/shared/views/controls/PaddingTextField.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/foundation/Log.h"
#include "platform/ui/pages/BarItem.h"
#include "platform/ui/pages/Steps.h"
#include "platform/ui/view/Fonts.h"

using namespace login;

namespace {

constexpr int kResendSeconds = 30;
constexpr int kMaxResendSeconds = 60;

void logUnsent(const char* request, int result) {
  if (result == 0) return;
  platform::logError(kModuleRegister, QStringLiteral("%1 failed(%2)").arg(request).arg(result));
}

}  // namespace

RegisterVerifyCodeViewController::RegisterVerifyCodeViewController(
    std::shared_ptr<RegisterContext> context)
    : LoginPage("短信验证", colors::settingsPage), context_(std::move(context)) {}

void RegisterVerifyCodeViewController::viewDidLoad() {
  const auto nextButton = addDoneButton("下一步", [this] { nextAction(); });

  const auto title = view()->add(
      centeredLabel("我们已经将验证码以短信方式发送至", ui::systemFont(14), colors::formText));
  acrossPage(title).top(28).height(22);
  const auto number =
      view()->add(centeredLabel(context_->formattedNumber(), ui::mediumFont(20), colors::button));
  acrossPage(number).below(title.get(), 4).height(30);

  smsTextField_ = view()->add(boxedField("请输入验证码"));
  smsTextField_->setDelegate(this);
  smsTextField_->on(ui::ControlEvent::editingChanged, weakly([this, nextButton](ui::Control&) {
                      nextButton->setEnabled(!smsTextField_->text().isEmpty());
                    }));
  acrossPage(smsTextField_).below(number.get(), 22).height(kControlHeight);

  resendButton_ = view()->add(blueButton("重新获取验证码", weakly([this] { resendAction(); })));
  acrossPage(resendButton_).below(smsTextField_.get(), kMargin).height(kControlHeight);
  startCountdown(kResendSeconds);
}

void RegisterVerifyCodeViewController::nextAction() {
  if (!ui::isOnTop(*this) || smsTextField_->text().isEmpty()) return;
  context_->delegate = this;
  const int result = context_->qelSdk()->registerSubmitSmsCode(smsTextField_->text());
  logUnsent("registerSubmitSmsCode", result);
  if (result == 0) beginWaiting();
}

void RegisterVerifyCodeViewController::resendAction() {
  context_->delegate = this;
  logUnsent("registerResendSms", context_->qelSdk()->registerResendSms());
  startCountdown(kResendSeconds);
}

void RegisterVerifyCodeViewController::startCountdown(int seconds) {
  secondsToResend_ = seconds;
  timer_.repeat(1, weakly([this] { onTimer(); }));
  onTimer();
}

void RegisterVerifyCodeViewController::onTimer() {
  const bool mayResend = --secondsToResend_ < 1;
  resendButton_->setTitle(QStringLiteral("再次获取(%1)").arg(secondsToResend_),
                          ui::ButtonState::disabled);
  resendButton_->setEnabled(mayResend);
  if (mayResend) timer_.cancel();
}

void RegisterVerifyCodeViewController::regReqSmsCode_nextResentTime(uint16_t seconds) {
  startCountdown(std::min<int>(seconds, kMaxResendSeconds));
}

void RegisterVerifyCodeViewController::regCheckSmsCode_secc() {
  ui::push<RegisterPasswordViewController>(*this, context_);
}

void RegisterVerifyCodeViewController::regFailed(int code, const QString& msg) {
  platform::logError(kModuleRegister, QStringLiteral("短信验证失败: [%1]%2").arg(code).arg(msg));
  endWaiting();
  // The next code replaces it.
  smsTextField_->editor().press(ui::TextEditor::Key::selectAll, false);
  ZVMessageTip::error(msg.isEmpty() ? RegisterContext::errorMessageWithCode(code) : msg);
}
