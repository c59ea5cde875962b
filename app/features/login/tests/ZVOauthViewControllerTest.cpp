#include "app/features/login/ZVOauthViewController.h"

#include "app/testing/AppTest.h"
#include "platform/desk/testing/WebRecorder.h"
#include "platform/events/Application.h"
#include "platform/ui/pages/NavigationController.h"

namespace {

constexpr char kPage[] = "https://cloud.test/mobile/office/authorize.html";
constexpr char kEndpoint[] = "&tk=https%253A%252F%252Fcloud.test%252Fwopi%252Foauth2%252Ftoken";

class Oauth : public app::testing::AppTest {
 protected:
  Oauth() {
    phone.run([this] {
      desk::testing::WebRecorder::install(browser);
      for (const char* scheme : {"ms-word-tp", "own-app", "https"}) {
        platform::Application::shared()->urlOpener().install(
            scheme, [this](const platform::Url& link) { opened = link.text(); });
      }
    });
  }

  /// The link that is opened when a page at this address reports the outcome.
  QString linkAfter(QVariantMap params, const QString& address, const QVariantMap& outcome) {
    opened.clear();
    params.insert({{"client_id", "7&nick_name=x"}, {"action", "open"}});
    ui::ViewController& below = phone.show<ui::ViewController>();
    phone.run([&] { below.present(std::make_shared<ZVOauthViewController>(params), false); });
    driver.wait(1);
    phone.run([&] {
      loaded = browser->calls.filter("load ").value(0);
      browser->address = address;
      browser->events.said("getCode", outcome);
    });
    driver.wait(1);
    return opened;
  }

  desk::testing::WebRecorder* browser = nullptr;
  QString loaded;
  QString opened;
};

TEST_F(Oauth, ReturnsTheOutcomeToTheOfficeApp) {
  EXPECT_EQ(linkAfter({{"app", "Word"}}, kPage, {{"code", "abc"}}),
            QString("ms-word-tp:code=abc") + kEndpoint + "&action=open");
  EXPECT_TRUE(loaded.contains(QString(kPage) + "?client_id=7%26nick_name%3Dx&file_type=Word&"));
  EXPECT_EQ(linkAfter({{"app", "x"}, {"passback", "own-app"}}, kPage,
                      {{"err", "denied"}, {"action", "cancel"}}),
            QString("own-app:error=denied") + kEndpoint + "&action=cancel");
}

TEST_F(Oauth, SendsTheCodeNowhereElse) {
  for (const char* passback : {"https://evil.test/x", "HTTPS", "own-app://host/", ""}) {
    EXPECT_EQ(linkAfter({{"app", "word"}, {"passback", passback}}, kPage, {{"code", "abc"}}), "")
        << passback;
    EXPECT_TRUE(driver.sees("返回授权失败"));
  }
  EXPECT_EQ(linkAfter({{"app", "unknown"}}, kPage, {{"code", "abc"}}), "");
  EXPECT_EQ(linkAfter({{"app", "word"}}, kPage, {}), "");
}

TEST_F(Oauth, IgnoresMessagesOfOtherSites) {
  for (const char* address : {"https://evilcloud.test/", "http://cloud.test/"}) {
    EXPECT_EQ(linkAfter({{"app", "word"}}, address, {{"code", "abc"}}), "") << address;
  }
}

}  // namespace
