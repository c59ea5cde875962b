#include "app/features/login/register/RegisterErrorViewController.h"

#include "app/common/device/ZVUtil.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/features/login/LoginControls.h"
#include "app/features/login/LoginViewController.h"
#include "app/features/login/register/RegisterContext.h"
#include "app/shared/views/Colors.h"
#include "platform/ui/view/Fonts.h"
#include "sdk/login/store/AuthexConfig.h"
#include "sdk/login/store/device/AuthexPlatformInfo.h"

using namespace login;

RegisterErrorViewController::RegisterErrorViewController(
    std::shared_ptr<const RegisterContext> context, platform::Error error,
    ui::Weak<RegisterErrorViewControllerDelegate> delegate)
    : LoginPage("提示", colors::settingsPage),
      context_(std::move(context)),
      error_(std::move(error)),
      delegate_(std::move(delegate)) {}

void RegisterErrorViewController::viewDidLoad() {
  const auto logo = view()->add(pictureView("logo_gray.png"));
  ui::Pin(logo).top(fitScreenH(50)).centerX().size({72, 72});
  const auto number =
      view()->add(centeredLabel(context_->formattedNumber(), ui::mediumFont(20), ui::Theme::text));
  acrossPage(number).below(logo.get(), fitScreenH(14)).height(30);

  const QString text = cloudErrorDesc(error_, QStringLiteral("未知错误:%1").arg(error_.code));
  const auto reason = view()->add(centeredLabel(text.trimmed(), ui::systemFont(15), colors::error));
  acrossPage(reason).below(number.get(), fitScreenH(2)).height(46);

  const auto loginButton = view()->add(blueButton("直接登录", weakly([this] { loginAction(); })));
  acrossPage(loginButton).below(reason.get(), fitScreenH(22)).height(kControlHeight);
  const auto registerButton =
      view()->add(whiteButton("重新注册", weakly([this] { registerAction(); })));
  acrossPage(registerButton).below(loginButton.get(), fitScreenH(12)).height(kControlHeight);
}

void RegisterErrorViewController::loginAction() {
  const auto delegate = delegate_.lock();
  if (!delegate) return;
  // Without its country, a foreign number would be taken for the number of another account.
  AuthexPlatformInfo::shared()->loginUsers.setLastLoginUserAccount(
      PhoneNoConvert(context_->combinedNumber()));
  platform::NotificationCenter::shared()->post(kLastUserDidChangeNotification);
  delegate->registerErrorViewControllerDidClickLogin();
}

void RegisterErrorViewController::registerAction() {
  if (const auto delegate = delegate_.lock()) {
    delegate->registerErrorViewControllerDidClickReregister();
  }
}
