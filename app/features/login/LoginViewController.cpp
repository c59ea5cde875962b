#include "app/features/login/LoginViewController.h"

#include <limits>

#include "app/common/NotificationNames.h"
#include "app/common/text/Links.h"
#include "app/features/login/LoginControls.h"
#include "app/features/login/LoginForm.h"
#include "app/features/login/LoginVerifyViewController.h"
#include "app/features/login/register/RegisterAgreementViewController.h"
#include "app/features/login/register/RegisterPhoneNumberViewController.h"
#include "app/services/account/ZVLoginManager.h"
#include "app/shared/screens/web/WebViewController.h"
#include "app/shared/views/Colors.h"
#include "app/shared/views/drawing/ViewRotate360.h"
#include "platform/foundation/Deployment.h"
#include "platform/ui/pages/Steps.h"
#include "platform/ui/view/Fonts.h"
#include "sdk/cloud/model/ZelvarUser.h"
#include "sdk/login/store/device/AuthexPlatformInfo.h"

using namespace login;

namespace {

constexpr double kDoubleClickSeconds = 0.5;

}  // namespace

LoginViewController::LoginViewController(const QString& title) : LoginPage(title, Qt::white) {}

void LoginViewController::viewDidLoad() {
  addForm(*addHeading());
  addLinks();
  loadAccount();
}

ui::ViewPtr LoginViewController::addHeading() {
  const auto logo = view()->add(pictureView("logo"));
  ui::Pin(logo).top(44).centerX().size({72, 72});
  const auto name = view()->add(centeredLabel("Zelvar", ui::mediumFont(22), ui::Theme::text));
  acrossPage(name).below(logo.get(), 10).height(32);
  return name;
}

void LoginViewController::addForm(const ui::View& heading) {
  form_ = view()->add(std::make_shared<LoginForm>());
  acrossPage(form_).below(&heading, 28);
  form_->changed = weakly([this] { loginButton_->setEnabled(form_->isComplete()); });
  form_->submitted = weakly([this] { logIn(); });
  form_->historyAccountDeleted = weakly([this](const ZelvarUserPtr& user) { forgetAccount(user); });

  loginButton_ = view()->add(blueButton("登录", weakly([this] { loginAction(); })));
  loginButton_->setEnabled(false);
  acrossPage(loginButton_).below(form_.get(), kMargin).height(kControlHeight);
}

void LoginViewController::addLinks() {
  const auto registerButton = view()->add(linkButton(
      "注册新帐号", weakly([this] { ui::push<RegisterPhoneNumberViewController>(*this); })));
  registerButton->setFont(ui::systemFont(15));
  ui::Pin(registerButton).below(loginButton_.get(), 20).left(kMargin);

  const auto forgetButton =
      view()->add(linkButton("忘记密码", weakly([this] { openResetPage(); })));
  forgetButton->setFont(ui::systemFont(15));
  ui::Pin(forgetButton).below(loginButton_.get(), 20).right(kMargin);

  const auto licenceButton =
      view()->add(linkButton("Zelvar使用条款和隐私政策",
                             weakly([this] { ui::push<RegisterAgreementViewController>(*this); })));
  licenceButton->setTitleColor(colors::formText);
  ui::Pin(licenceButton).bottom(24).centerX();
}

/// It sets a new password for whoever reads the SMS to the account's phone.
void LoginViewController::openResetPage() {
  const auto page = std::make_shared<WebViewController>();
  page->setLoadedURL(URLWithUTF8String(platform::deploymentText("login.forget-url")));
  ui::push(*this, page);
}

void LoginViewController::viewWillAppear(bool animated) {
  LoginPage::viewWillAppear(animated);
  showLoggingIn(false);
  // At the first appearance, a running login is that of the link which has started the app.
  isLoginLeftBehind_ = std::exchange(hasAppeared_, true) &&
                       ZVLoginManager::sharedInstance()->loginState() == ZVLoginState::loggingIn;
}

void LoginViewController::viewDidAppear(bool) {
  observer_.removeAll();
  observer_.observe(kLastUserDidChangeNotification, [this](const auto&) { loadAccount(); });
  observer_.observe(kLoginFailedNotification, [this](const auto& note) { loginFailed(note); });
  observer_.observe(kLoginNeedVerficationNotification,
                    [this](const auto& note) { needVerification(note); });
  loadAccount();
  if (!form_->hasFocus()) form_->focusNextField();

  // The failure was told on the other page; the next password must not be added to this one.
  const bool hasFailed = !isLoginLeftBehind_ && !isLoginUnderWay();
  if (std::exchange(isAwayForPictureCode_, false) && hasFailed) form_->clearPassword();
  cancelLoginLeftBehind();
}

void LoginViewController::cancelLoginLeftBehind() {
  if (!std::exchange(isLoginLeftBehind_, false)) return;
  ZVLoginManager::sharedInstance()->cancelLogin();
  showLoggingIn(false);
}

void LoginViewController::viewWillDisappear(bool animated) {
  LoginPage::viewWillDisappear(animated);
  observer_.removeAll();
}

void LoginViewController::loadAccount() {
  const auto& manager = ZVLoginManager::sharedInstance();
  // What the user has typed survives a visit to another page.
  const QString account = manager->lastAuthexUser();
  if (std::exchange(loadedAccount_, account) != account) form_->setAccount(account);
  form_->setHistory(manager->loginHistory());
}

/// The next visit to this page must not fill the account in again.
void LoginViewController::forgetAccount(const ZelvarUserPtr& user) {
  const auto& manager = ZVLoginManager::sharedInstance();
  manager->deleteLoginHistory(user);
  AuthexPlatformInfo::shared()->loginUsers.forget(QString::number(user->uin()));
  loadedAccount_ = manager->lastAuthexUser();
}

void LoginViewController::loginAction() {
  cancelLoginLeftBehind();
  const auto& manager = ZVLoginManager::sharedInstance();
  if (manager->loginState() != ZVLoginState::loggingIn) return logIn();
  if (startedJustNow_.isActive()) return;
  manager->cancelLogin();
  showLoggingIn(false);
}

void LoginViewController::logIn() {
  cancelLoginLeftBehind();
  if (isLoginUnderWay() || !form_->isComplete() || !checkNetwork()) return;
  showLoggingIn(true);
  startedJustNow_.once(kDoubleClickSeconds, [] {});
  ZVLoginManager::sharedInstance()->loginWithAccount(form_->account(), form_->password());
}

void LoginViewController::showLoggingIn(bool isLoggingIn) {
  const double gap = isLoggingIn ? 5 : 0;
  loginButton_->setTitle(isLoggingIn ? "登录中" : "登录");
  loginButton_->setImage(isLoggingIn ? ui::Image::named("ic_loading_s.png") : ui::Image());
  loginButton_->setImageInsets({-gap, 0, 0, 0});
  loginButton_->setTitleInsets({gap, 0, 0, 0});
  ui::View& spinner = *loginButton_->imageView();
  if (isLoggingIn) {
    rotate360WithDuration(spinner, 1, std::numeric_limits<double>::infinity(), RotateTiming::even);
  } else {
    stopRotate(spinner);
  }
}

void LoginViewController::loginFailed(const platform::Notification& failure) {
  showLoginFailure(failure);
  showLoggingIn(false);
  // After any other failure the same is tried again.
  if (ZVLoginManager::isWrongPassword(failure)) form_->clearPassword();
  form_->focusNextField();
}

void LoginViewController::needVerification(const platform::Notification& request) {
  isAwayForPictureCode_ = true;
  ui::push<LoginVerifyViewController>(*this,
                                      request.value(kZVVerificationCodeKey).value<ui::Image>());
}
