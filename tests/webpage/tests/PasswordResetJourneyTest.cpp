#include <gtest/gtest.h>

#include "base/testing/TempFolder.h"
#include "platform/desk/WebView.h"
#include "platform/foundation/Deployment.h"
#include "platform/ui/driver/Driver.h"
#include "service/home/HomeCloud.h"
#include "service/login/LoginServer.h"
#include "tests/webpage/tests/Patience.h"

namespace {

constexpr uint64_t kResetUser = 700'100;
constexpr char kResetPhone[] = "13800000000";

/// The arrow of the app's web page goes back where it can, and a form that was sent can't be shown
/// again.
TEST(PasswordReset, LeavesNothingToGoBackTo) {
  const base::testing::TempFolder folder;
  service::HomeCloud home(folder / "cloud");
  home.cloud().addUser(kResetUser, "Ada");
  home.login().addAccount({.uin = kResetUser, .phone = kResetPhone}, "password");
  platform::setDeployment(home.deployment());
  const ui::Driver driver;
  const auto view = std::make_shared<desk::WebView>();
  view->loadUrl(QString::fromStdString(home.deployment().text("password.forget-url")));

  const auto waitFor = [&](const QString& condition) {
    const auto holds = std::make_shared<bool>(false);
    return driver.waitUntil(
        [&] {
          view->evaluate(condition, [holds](const QVariant& value) { *holds |= value.toBool(); });
          return *holds;
        },
        kPatience);
  };
  const auto submit = [&](const QString& field, const QString& text) {
    ASSERT_TRUE(waitFor("!!document.forms[0]?." + field));
    view->evaluate(QString("document.forms[0].%1.value = '%2';"
                           "document.querySelector('button').click()")
                       .arg(field, text));
  };
  submit("account", QString::number(kResetUser));
  submit("code", "wrong");
  ASSERT_TRUE(waitFor("document.body.innerText.includes('验证码错误')"));
  submit("code", home.login().lastSmsCode(kResetPhone));
  ASSERT_TRUE(waitFor("document.body.innerText.includes('独立密码已清除')"));
  EXPECT_FALSE(view->canGoBack());
}

}  // namespace
