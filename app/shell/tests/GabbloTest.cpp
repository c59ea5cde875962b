// Signing in and sharing through the chat app, from the app's own screens.
#include <QUrlQuery>

#include "app/shared/share/partners/PartnerApps.h"
#include "app/shell/testing/RealAppTest.h"
#include "base/testing/ResourceLimit.h"
#include "companions/GabbloApp.h"
#include "platform/events/Application.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/photos/PhotoLibrary.h"

namespace app::testing {
namespace {

using Conduct = companions::CompanionApp::Conduct;

class Gabblo : public ::testing::Test {
 protected:
  Gabblo() {
    world.home.run([&] { world.home.cloud().addUser(World::kUser, "Ada"); });
    driver.waitFor("Gabblo登录");
    driver.settle();
  }

  void prepare() {
    platform::photos::PhotoLibrary::shared()->setAuthorization(
        platform::photos::Authorization::denied);
    chatApp = companions::CompanionApp::install<companions::GabbloApp>([this](auto done) {
                platform::Queue::main().async([this, done] { done(ownCode); });
              }).get();
  }
  QString codeOf(uint64_t user) {
    std::string code;
    world.home.run([&] {
      world.home.cloud().addUser(user, "Somebody");
      code = world.home.authorise(user);
    });
    return QString::fromStdString(code);
  }
  void tap(std::initializer_list<ui::Target> targets) {
    for (const ui::Target& target : targets) {
      driver.waitFor(target);
      driver.settle();
      driver.tap(target);
    }
  }
  /// That of the latest request.
  QString state() const {
    return QUrlQuery(chatApp->requests().last().url.query()).queryItemValue("state");
  }
  bool signsInBy(const QString& query) {
    phone.run([&] {
      platform::Application::shared()->openUrl(platform::Url("gx0001://oauth?" + query));
    });
    driver.wait(5);
    return phone.isSignedIn();
  }

  World world;
  companions::GabbloApp* chatApp = nullptr;
  const QString ownCode = codeOf(World::kUser);
  Phone& phone = world.addPhone(realApp({.signsIn = false}, [this] { prepare(); }));
  const ui::Driver& driver = phone.driver();
};

TEST_F(Gabblo, SignsInOnceTheUserAgreesThere) {
  phone.screenshot("gabblo-login");
  tap({"Gabblo登录", "拒绝"});
  driver.wait(5);
  EXPECT_FALSE(phone.isSignedIn());

  tap({"Gabblo登录"});
  driver.waitFor("授权登录");
  phone.screenshot("gabblo-authorise");
  EXPECT_EQ(chatApp->requests().last().url.text(),
            "gabblo://app/gx0001/auth/?scope=snsapi_userinfo&state=" + state());
  tap({"同意"});
  driver.waitFor("文件");
  EXPECT_TRUE(phone.isSignedIn());
}

TEST_F(Gabblo, CanBeAskedWhileTheDiskIsFull) {
  {
    const base::testing::ResourceLimit fullDisk(RLIMIT_FSIZE, 0);
    tap({"Gabblo登录"});
    driver.waitFor("授权登录");
  }
  tap({"同意"});
  driver.waitFor("文件");
}

TEST_F(Gabblo, TakesACodeOnlyForARequestThatIsOpen) {
  const auto strangers = [&] { return "code=" + codeOf(World::kOtherUser) + "&state="; };
  const auto ask = [&] {
    chatApp->setConduct(Conduct::neverAnswer);
    tap({"Gabblo登录"});
    driver.wait(1);
    return state();
  };
  const QString first = ask();
  const QString second = ask();
  EXPECT_EQ(second.size(), 32);
  EXPECT_FALSE(signsInBy(strangers() + first)) << "a newer request is open";
  EXPECT_FALSE(signsInBy(strangers()));
  EXPECT_FALSE(signsInBy("code=authdeny&state=" + second));
  EXPECT_FALSE(signsInBy(strangers() + second)) << "answered already";
  EXPECT_FALSE(signsInBy(strangers())) << "none is open";
  const QString late = ask();
  driver.wait(601);
  EXPECT_FALSE(signsInBy(strangers() + late));

  const QString last = ask();
  phone.restart();
  driver.wait(2);
  EXPECT_TRUE(signsInBy("code=" + codeOf(World::kUser) + "&state=" + last));
}

TEST_F(Gabblo, SharesALinkAndTellsTheResult) {
  world.addFile("plan.txt", "text");
  tap({"Gabblo登录", "同意"});
  driver.wait(5);
  tap({"文件", ui::picture("index_more"), "Gabblo"});
  driver.waitFor("分享给好友");
  phone.screenshot("gabblo-share");
  const companions::Request request = chatApp->requests().last();
  EXPECT_TRUE(request.text.contains("plan.txt"));
  EXPECT_TRUE(request.link.contains("/share/"));
  EXPECT_TRUE(request.thumbnail.startsWith("\xFF\xD8"));
  tap({"同意"});
  driver.waitFor("分享成功");
  driver.wait(5);

  chatApp->setConduct(Conduct::refuse);
  const auto send = [&](const QByteArray& picture) {
    const int code = phone.get([&] {
      return partners::send(partners::Destination::gabbloTimeline, {.imageData = picture});
    });
    driver.wait(0.5);
    return code;
  };
  const QByteArray largest(10 << 20, 'p');
  EXPECT_EQ(send(largest + 'p'), partners::kRefused);
  EXPECT_EQ(send(largest), partners::kSent);
  EXPECT_TRUE(chatApp->requests().last().picture == largest);
  EXPECT_EQ(chatApp->requests().last().action, "分享到Cirvel");
  EXPECT_FALSE(driver.sees("分享成功") || driver.sees("分享失败，请稍后重试"));
}

}  // namespace
}  // namespace app::testing
