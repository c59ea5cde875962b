// Signing in and sharing through the KX messenger from the app's own screens, and the links that
// come back.
#include "app/shell/testing/RealAppTest.h"
#include "companions/KXApp.h"
#include "platform/events/Application.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/photos/PhotoLibrary.h"
#include "samples/Photo.h"
#include "service/web/Web.h"

namespace app::testing {
namespace {

using companions::CompanionApp;

class KXShare : public RealAppTest {
 protected:
  KXShare()
      : RealAppTest({}, [] {
          platform::photos::PhotoLibrary::shared()->setAuthorization(
              platform::photos::Authorization::denied);
        }) {}

  /// The only file of the cloud, from its row's menu.
  void share(const std::string& name, const std::string& content, const char* entrance) {
    world.addFile(name, content);
    phone.restart();
    phone.run([&] { kx = CompanionApp::install<companions::KXApp>(); });
    driver.wait(4);
    for (const ui::Target& target : {{"文件"}, ui::picture("index_more"), ui::Target(entrance)}) {
      driver.waitFor(target);
      driver.settle();
      driver.tap(target);
      driver.wait(1);
    }
    driver.waitFor("同意");
  }

  std::shared_ptr<companions::KXApp> kx;
};

TEST_F(KXShare, APhotoArrivesAsAPicture) {
  share("lake.jpg", samples::Photo().jpeg(), "KX");
  phone.screenshot("kx-photo");
  const companions::Request request = kx->requests().at(0);
  EXPECT_FALSE(QImage::fromData(request.picture).isNull());
  EXPECT_FALSE(QImage::fromData(request.thumbnail).isNull());
  driver.tap("同意");
  driver.waitFor("分享成功");
  driver.waitFor("lake.jpg");
}

TEST_F(KXShare, AFileArrivesAsALinkThatOpens) {
  const std::string name = "plans.zip";
  share(name, "bytes", "Tovra");
  phone.screenshot("kx-link");
  EXPECT_TRUE(driver.sees("分享到 Tovra"));
  const QString link = kx->requests().at(0).link;
  std::string page;
  world.home.run([&] {
    page = world.home.web().answer({"GET", '/' + link.section('/', 3).toStdString()}).body;
  });
  EXPECT_NE(page.find(name), std::string::npos);
  driver.tap("拒绝");
  driver.waitFor("文件");
  EXPECT_FALSE(driver.sees(ui::containing("分享失败")));
}

TEST_F(KXShare, ResultsAreTakenAlsoByAFreshStartThatIsSignedOut) {
  phone.signOut();
  phone.restart();
  const std::pair<const char*, bool> cases[] = {
      {"marvane1000200300://open.kx.test/?#action=shareToKX&result=cancel", true},
      {"KX3B9DD86C://response_from_kx?error=0", true},
      {"KX3B9DD86C://search", false},
  };
  for (const auto& [link, isTaken] : cases) {
    const platform::Url url(link);
    EXPECT_EQ(phone.get([&] { return platform::Application::shared()->openUrl(url); }), isTaken);
  }
}

TEST(KXLogin, SignsInOnceTheUserAgreesThere) {
  World world;
  const std::string tickets = world.home.login().handedOver(World::kUser);
  Phone& phone = world.addPhone(realApp({.signsIn = false}, [&] {
    platform::photos::PhotoLibrary::shared()->setAuthorization(
        platform::photos::Authorization::denied);
    CompanionApp::install<companions::KXApp>([&](auto done) {
      platform::Queue::main().async(
          [=] { done(World::kUser, QByteArray::fromStdString(tickets)); });
    });
  }));
  const ui::Driver& driver = phone.driver();
  for (const char* const answer : {"拒绝", "同意"}) {
    EXPECT_FALSE(phone.isSignedIn());
    driver.waitFor("KX登录");
    driver.settle();
    driver.tap("KX登录");
    driver.waitFor("授权登录");
    phone.screenshot("kx-authorise");
    driver.tap(answer);
    driver.wait(5);
  }
  driver.waitFor("文件");
  EXPECT_TRUE(phone.isSignedIn());
}

}  // namespace
}  // namespace app::testing
