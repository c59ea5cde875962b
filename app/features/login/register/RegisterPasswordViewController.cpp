#include "app/features/login/register/RegisterPasswordViewController.h"

#include <QRegularExpression>

#include "app/common/LogModules.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/features/login/LoginControls.h"
#include "app/features/login/register/RegisterSuccessViewController.h"
#include "app/shared/views/Colors.h"
#include "app/shared/views/controls/PaddingTextField.h"
#include "platform/foundation/Log.h"
#include "platform/ui/pages/Alert.h"
#include "platform/ui/pages/BarItem.h"
#include "platform/ui/pages/Steps.h"
#include "platform/ui/view/Fonts.h"

using namespace login;

namespace {

constexpr int kMinPasswordLength = 6;

}  // namespace

RegisterPasswordViewController::RegisterPasswordViewController(
    std::shared_ptr<RegisterContext> context)
    : LoginPage("设置密码", colors::formPage), context_(std::move(context)) {}

platform::Error RegisterPasswordViewController::checkPassword(const QString& password) {
  if (!password.contains(QRegularExpression("\\A[0-9]{0,9}\\z"))) return {};
  return cloudErrorWithCodeDesc(1, "密码不能是9位以下纯数字，\n请重新输入。");
}

void RegisterPasswordViewController::viewDidLoad() {
  finishButton_ = addDoneButton("完成", [this] { finishAction(); });

  const auto title =
      view()->add(centeredLabel("为您的Zelvar设置密码", ui::systemFont(14), colors::formText));
  acrossPage(title).top(28).height(22);

  passwordTextField_ = view()->add(boxedField("请输入密码"));
  passwordTextField_->setSecure(true);
  passwordTextField_->setClearButton(ui::Showing::always);
  passwordTextField_->setDelegate(this);
  passwordTextField_->on(ui::ControlEvent::editingChanged,
                         weakly([this](ui::Control&) { inputAction(); }));
  acrossPage(passwordTextField_).below(title.get(), 16).height(kControlHeight);

  const auto rule = view()->add(std::make_shared<ui::Label>("至少6位，不能是9位以下纯数字",
                                                            ui::systemFont(12), colors::formText));
  acrossPage(rule).below(passwordTextField_.get(), 8);
}

void RegisterPasswordViewController::inputAction() {
  finishButton_->setEnabled(!isSubmitting_ &&
                            passwordTextField_->text().size() >= kMinPasswordLength);
}

void RegisterPasswordViewController::finishAction() {
  if (!finishButton_->isEnabled()) return;
  const QString password = passwordTextField_->text();
  if (const platform::Error error = checkPassword(password)) {
    return askForAnotherPassword(error.text);
  }

  context_->delegate = this;
  const int result = context_->qelSdk()->registerGetAccount(password);
  if (result != 0) {
    platform::logError(kModuleRegister,
                       QStringLiteral("提交密码失败 | length = %1").arg(password.size()));
    return regFailed(result, RegisterContext::errorMessageWithCode(result));
  }
  // A second submission would fail and raise its alert over the success page.
  isSubmitting_ = true;
  inputAction();
  beginWaiting();
}

void RegisterPasswordViewController::regGetAcctount_secc(const QString& kxAccount,
                                                         const QString& password) {
  ui::push<RegisterSuccessViewController>(*this, context_->formattedNumber(), kxAccount, password);
}

void RegisterPasswordViewController::regFailed(int code, const QString& msg) {
  platform::logError(kModuleRegister, QStringLiteral("注册失败 | [%1]%2").arg(code).arg(msg));
  isSubmitting_ = false;
  endWaiting();
  askForAnotherPassword(msg.isEmpty() ? "提交密码失败，请重新输入密码" : msg);
}

void RegisterPasswordViewController::askForAnotherPassword(const QString& reason) {
  view()->endEditing();
  const auto alert = ui::Alert::make("请重新输入密码", reason);
  alert->addCancel("确定");
  alert->setGone(weakly([this](int) {
    passwordTextField_->setText({});
    passwordTextField_->becomeFocus();
    inputAction();
  }));
  alert->show(this);
}
