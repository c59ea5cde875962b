#include "app/features/login/register/RegisterSuccessViewController.h"

#include "app/common/LogModules.h"
#include "app/common/NotificationNames.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/features/login/LoginControls.h"
#include "app/features/login/LoginVerifyViewController.h"
#include "app/services/account/ZVLoginManager.h"
#include "app/services/local/ZVAlbumsManager.h"
#include "app/shared/views/Colors.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/foundation/Log.h"
#include "platform/photos/PhotoLibrary.h"
#include "platform/ui/pages/Alert.h"
#include "platform/ui/pages/NavigationItem.h"
#include "platform/ui/pages/Steps.h"
#include "platform/ui/view/Fonts.h"

using namespace login;
using platform::photos::Authorization;
using platform::photos::PhotoLibrary;

namespace {

constexpr QColor kNumberColor(255, 154, 23);

}  // namespace

RegisterSuccessViewController::RegisterSuccessViewController(QString phoneNumber, QString account,
                                                             QString password)
    : LoginPage("注册成功", colors::formPage),
      phoneNumber_(std::move(phoneNumber)),
      account_(std::move(account)),
      password_(std::move(password)) {
  navigationItem()->setHidesBackButton(true);
}

void RegisterSuccessViewController::viewDidLoad() {
  observer_.observe(kLoginFailedNotification, [](const platform::Notification& failure) {
    ZVMessageTip::tip(cloudErrorDesc(failure.value(kZVErrorKey).value<platform::Error>()));
  });
  observer_.observe(kLoginNeedVerficationNotification, [this](const auto& request) {
    ui::push<LoginVerifyViewController>(
        *this, request.value(kZVVerificationCodeKey).template value<ui::Image>());
  });
  addControls();
  platform::Queue::main().async(weakly([this] { takeScreenshot(); }));
}

void RegisterSuccessViewController::addControls() {
  const auto logo = view()->add(pictureView("logo.png"));
  ui::Pin(logo).top(64).centerX();
  const auto number = view()->add(centeredLabel(account_, ui::mediumFont(32), kNumberColor));
  acrossPage(number).below(logo.get(), 24).height(46);

  const QFont font = ui::systemFont(14);
  const auto binding = view()->add(centeredLabel({}, font, colors::caption));
  binding->setRuns({{"该KX号码已经与手机号", font, colors::caption},
                    {phoneNumber_, font, kNumberColor},
                    {"绑定", font, colors::caption}});
  acrossPage(binding).below(number.get(), 4).height(42);
  const auto hint =
      view()->add(centeredLabel("忘记密码时，可以用该手机重置", font, colors::caption));
  acrossPage(hint).below(binding.get(), -6).height(22);

  startButton_ = view()->add(blueButton("开始登录Zelvar", weakly([this] { startAction(); })));
  acrossPage(startButton_).below(hint.get(), 40).height(kControlHeight);
}

void RegisterSuccessViewController::viewDidAppear(bool) {
  // At the first appearance, a running login was started while the page slid in.
  if (!std::exchange(hasAppeared_, true)) return;
  // The user has come back from the picture code that the login is waiting for.
  const auto& manager = ZVLoginManager::sharedInstance();
  if (manager->loginState() == ZVLoginState::loggingIn) manager->cancelLogin();
}

void RegisterSuccessViewController::viewDidDisappear(bool) {
  ZVMessageTip::hide(false);
}

void RegisterSuccessViewController::takeScreenshot() {
  startButton_->setHidden(true);
  view()->layoutNow();
  screenshot_ = view()->picture();
  startButton_->setHidden(false);
  saveScreenshot();
}

void RegisterSuccessViewController::saveScreenshot() {
  if (!screenshot_) return;
  if (PhotoLibrary::shared()->authorization() != Authorization::authorized) {
    return platform::logInfo(
        kModuleAccount, QStringLiteral("用户禁止访问相册，账号截图无法保存（%1）").arg(account_));
  }
  const auto forget = platform::onMain(weakly([this] { screenshot_ = {}; }));
  ZVAlbumsManager::saveImageToPhotoAlbum(screenshot_,
                                         [forget](bool success, const platform::Error&) {
                                           if (!success) return;
                                           forget();
                                           ZVMessageTip::success("账号截图已保存到相册");
                                         });
}

void RegisterSuccessViewController::startAction() {
  if (screenshot_ && PhotoLibrary::shared()->authorization() == Authorization::notDetermined) {
    askToSaveScreenshot();
  } else {
    signIn();
  }
}

void RegisterSuccessViewController::askToSaveScreenshot() {
  const auto proceed = platform::onMain(weakly([this](Authorization) {
    saveScreenshot();
    signIn();
  }));
  const auto alert = ui::Alert::make("保存账号截图到相册,以防遗忘");
  alert->addButton("好啊", ui::AlertButton::normal,
                   [proceed] { PhotoLibrary::shared()->requestAuthorization(proceed); });
  alert->show(this);
}

void RegisterSuccessViewController::signIn() {
  ZVMessageTip::loading("登陆中..");
  if (!checkNetwork() || isLoginUnderWay()) return;
  ZVLoginManager::sharedInstance()->loginWithAccount(account_, password_);
}
