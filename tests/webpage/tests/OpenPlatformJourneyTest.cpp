#include <gmock/gmock.h>

#include <QClipboard>
#include <QGuiApplication>

#include "base/Files.h"
#include "base/testing/TempFolder.h"
#include "platform/events/Application.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/ui/driver/Driver.h"
#include "platform/ui/driver/ImageHost.h"
#include "platform/ui/pages/ViewController.h"
#include "platform/ui/view/Window.h"
#include "sdk/openplatform/auth/MarvaneOAuth.h"
#include "sdk/openplatform/config/ConfigManager.h"
#include "sdk/openplatform/share/KXApiInterface.h"
#include "service/home/HomeCloud.h"
#include "tests/webpage/tests/Patience.h"

namespace {

/// Of the button that says yes, on all pages of the platform.
constexpr QColor kYes(0x36, 0x7B, 0xE7);

/// Notes what the platform's pages lead to.
struct App final : platform::ApplicationDelegate, KXApiInterfaceDelegate, MarvaneSessionDelegate {
  bool openURL(const platform::Url& url, const QVariantMap&) override {
    return KXApiInterface::handleOpenURL(url, *this);
  }
  void onResp(const SendMessageToKXResp& response) override { events << response.result; }
  void marvaneDidLogin() override { events << "login"; }
  void marvaneDidNotLogin(bool) override { events << "no login"; }

  QStringList events;
};

/// Without the messenger: its platform's pages over the real engine, on the real service.
class OpenPlatformJourney : public ::testing::Test {
 protected:
  OpenPlatformJourney() {
    platform::setRootFolder(QString::fromStdString(folder / "phone"));
    platform::setDeployment(home.deployment());
    platform::Application::shared()->setDelegate(app);
    window->setRootController(std::make_shared<ui::ViewController>());
    window->makeKeyAndVisible();
    oauth = std::make_shared<MarvaneOAuth>("1000200300", app);
  }
  ~OpenPlatformJourney() override {
    driver.settle();
    window->setHidden(true);
  }

  /// Presses the page's yes until that has led somewhere: the page's own text moves the button.
  void agree(const QString& name) {
    driver.settle();
    const auto hasEvent = [&] { return !app->events.isEmpty(); };
    QPointF button;
    const auto hasButton = [&] {
      const QImage picture = host.picture();
      const int below = picture.height() / 6;  // the bar, which has the same colour
      for (int y = below; y < picture.height(); y += 10) {
        if (picture.pixelColor(picture.width() / 4, y) != kYes) continue;
        button = QPointF(picture.width() / 4, y) * window->width() / picture.width();
        return true;
      }
      return false;
    };
    const QString pictures = qEnvironmentVariable("ZELVAR_SCREENSHOTS");
    for (int tries = 0; tries < 10 && !hasEvent(); ++tries) {
      ASSERT_TRUE(driver.waitUntil([&] { return hasEvent() || hasButton(); }, kPatience));
      if (!pictures.isEmpty()) driver.save(pictures + "/openplatform-" + name + ".png");
      driver.tap(button);
      (void)driver.waitUntil(hasEvent, kPatience / 10);
    }
    ASSERT_TRUE(hasEvent());
  }

  /// All that the platform has got from the app, credentials and pictures left out.
  std::string received() const {
    std::string all;
    for (const auto& report :
         std::filesystem::directory_iterator(folder / "cloud/reports/openplatform"))
      all += base::readFile(report.path()).value_or("");
    return all;
  }

  const base::testing::TempFolder folder;
  service::HomeCloud home{folder / "cloud"};
  const std::shared_ptr<App> app = std::make_shared<App>();
  const ui::ImageHost host;
  const ui::Driver driver;
  const std::shared_ptr<ui::Window> window = std::make_shared<ui::Window>();
  std::shared_ptr<MarvaneOAuth> oauth;
};

TEST_F(OpenPlatformJourney, SignsIn) {
  oauth->authorize({"get_user_info"});
  agree("login");
  EXPECT_EQ(app->events, QStringList("login"));
  EXPECT_TRUE(oauth->canCall());
}

TEST_F(OpenPlatformJourney, SharesAPicture) {
  openplatform::ConfigManager::GetInstance().updateServerSDKWebKXShare(
      openplatform::ConfigManager::WebShare::allowed);
  const auto photo = std::make_shared<KXApiImageObject>();
  photo->title = "Sunset";
  photo->data = *platform::files::read(SOURCE_FOLDER "/app/resources/Icon@2x.png");
  EXPECT_EQ(KXApiInterface::sendReq({photo}), KXApiSendResult::sent);
  agree("share");
  EXPECT_EQ(app->events, QStringList("0"));
  EXPECT_THAT(received(), testing::AllOf(testing::HasSubstr("share_image="),
                                         testing::HasSubstr("/mwconn_share/send")));
}

/// Nobody gets it from the platform at home.
TEST_F(OpenPlatformJourney, CopiesASharedLink) {
  openplatform::ConfigManager::GetInstance().updateServerSDKWebKXShare(
      openplatform::ConfigManager::WebShare::allowed);
  const auto invitation = std::make_shared<KXApiNewsObject>();
  invitation->title = "Join us";
  invitation->url = platform::Url("http://cloud.test/?a=1&b=2");
  EXPECT_EQ(KXApiInterface::sendReq({invitation}), KXApiSendResult::sent);
  agree("link");
  EXPECT_EQ(QGuiApplication::clipboard()->text(), invitation->url.text());
}

}  // namespace
