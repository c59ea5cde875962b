#include <gtest/gtest.h>

#include "base/testing/TempFolder.h"
#include "platform/desk/WebView.h"
#include "platform/events/Application.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/files/Folders.h"
#include "platform/ui/driver/Driver.h"
#include "platform/ui/driver/ImageHost.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/view/Window.h"
#include "sdk/chatapp/GXApi.h"
#include "service/home/HomeCloud.h"
#include "tests/webpage/tests/Patience.h"

namespace {

constexpr uint64_t kUser = 700100;

/// Notes the responses that the app's links bring.
struct Router final : GXApiDelegate, platform::ApplicationDelegate {
  bool openURL(const platform::Url& url, const QVariantMap&) override {
    return GXApi::handleOpenURL(url, *this);
  }
  void onResp(const GXResp& response) override { responses << std::get<SendAuthResp>(response); }

  QList<SendAuthResp> responses;
};

/// Without the chat app: its platform's pages over the real engine, on the real service.
class ChatAuthJourney : public ::testing::Test {
 protected:
  ChatAuthJourney() {
    home.cloud().addUser(kUser, "Ada");
    platform::setRootFolder(QString::fromStdString(folder / "phone"));
    platform::setDeployment(home.deployment());
    platform::Application::shared()->setDelegate(router);
    window->setRootController(std::make_shared<ui::ViewController>());
    window->makeKeyAndVisible();
    GXApi::registerApp(QString::fromStdString(home.deployment().text("chat.appid")));
    GXApi::sendAuthReq({.scope = "snsapi_userinfo", .state = "a1"}, *window->rootController(),
                       router);
  }
  ~ChatAuthJourney() override {
    driver.settle();
    window->setHidden(true);
  }

  desk::WebView& webView() const {
    auto& pages = static_cast<ui::NavigationController&>(*window->rootController()->presented());
    return static_cast<desk::WebView&>(*pages.pages().front()->view()->children().front());
  }
  /// Fills the page's one field and taps its button: without a tap the engine follows no link out
  /// of the web.
  void enter(const QString& prompt, const std::string& text) {
    const QString fill = "document.body?.innerText.includes('" + prompt +
                         "') && !!(document.forms[0].entry.value = '" + text.c_str() + "')";
    const auto isFilled = std::make_shared<bool>(false);
    const auto ask = [&] {
      webView().evaluate(fill, [isFilled](const QVariant& value) { *isFilled |= value.toBool(); });
      return *isFilled;
    };
    ASSERT_TRUE(driver.waitUntil(ask, kPatience)) << prompt.toStdString();
    driver.tap(QPointF(187, 194));
  }
  void picture(const QString& name) const {
    const QString pictures = qEnvironmentVariable("ZELVAR_SCREENSHOTS");
    if (pictures.isEmpty()) return;
    driver.wait(1);
    driver.save(pictures + "/chat-auth-" + name + ".png");
  }

  const base::testing::TempFolder folder;
  service::HomeCloud home{folder / "cloud"};
  const std::shared_ptr<Router> router = std::make_shared<Router>();
  const ui::ImageHost host;
  const ui::Driver driver;
  const std::shared_ptr<ui::Window> window = std::make_shared<ui::Window>();
};

TEST_F(ChatAuthJourney, LeadsFromTheAccountOverTheSmsCodeBackToTheApp) {
  picture("account");
  enter("请输入帐号", std::to_string(kUser));
  const auto sms = [&] {
    const auto outbox = base::readFile(folder / "cloud/chat/sms-outbox.txt");
    return outbox ? outbox->substr(outbox->rfind(' ') + 1, 6) : "";
  };
  ASSERT_TRUE(driver.waitUntil([&] { return !sms().empty(); }, kPatience));
  enter("请输入短信验证码", "1");
  picture("sms");
  enter("验证码不正确或已失效", sms());
  ASSERT_TRUE(driver.waitUntil([&] { return !router->responses.isEmpty(); }, kPatience));
  EXPECT_EQ(router->responses[0].errCode, GXSuccess);
  EXPECT_EQ(router->responses[0].state, "a1");
  EXPECT_GT(router->responses[0].code.size(), 32);
  EXPECT_TRUE(driver.waitUntil([&] { return !window->rootController()->presented(); }));
  driver.settle();
  EXPECT_EQ(router->responses.size(), 1);
}

TEST_F(ChatAuthJourney, EndsWithACancel) {
  driver.waitFor("取消", kPatience);
  driver.settle();
  driver.tap("取消");
  EXPECT_TRUE(driver.waitUntil([&] { return !window->rootController()->presented(); }));
  ASSERT_EQ(router->responses.size(), 1);
  EXPECT_EQ(router->responses[0].errCode, GXErrCodeUserCancel);
}

}  // namespace
