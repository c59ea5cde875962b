#include "app/testing/AppTest.h"
#include "platform/foundation/UserDefaults.h"
#include "platform/net/NetworkFacts.h"
#include "platform/ui/controls/Button.h"
#include "platform/ui/pages/Alert.h"
#include "service/account/CloudCaller.h"

namespace app::testing {
namespace {

/// Counts its taps in the defaults.
struct CounterPage final : ui::ViewController {
  void viewDidLoad() override {
    button = view()->add(std::make_shared<ui::Button>(QString(), [this](ui::Control&) {
      platform::UserDefaults::standard()->set("taps", taps() + 1);
      showCount();
    }));
    button->setFrame(QRectF(0, 100, 375, 44));
    showCount();
  }
  void viewWillDisappear(bool) override { platform::UserDefaults::standard()->set("left", true); }
  void showCount() { button->setTitle(QString("taps: %1").arg(taps())); }
  static qlonglong taps() { return platform::UserDefaults::standard()->integer("taps"); }

  std::shared_ptr<ui::Button> button;
};

TEST_F(AppTest, AKillKeepsTheDiskAndTellsNoPage) {
  phone.show<CounterPage>();
  driver.tap("taps: 0");
  phone.run([] { ui::Alert::make("Still open", {})->show(); });
  phone.restart();
  EXPECT_TRUE(driver.texts().isEmpty());
  EXPECT_FALSE(phone.get([] { return platform::UserDefaults::standard()->boolean("left"); }));
  phone.show<CounterPage>();
  driver.tap("taps: 1");
}

TEST_F(AppTest, TwoPhonesShareNothingButTheService) {
  Phone& other = world.addPhone({.user = World::kOtherUser});
  phone.show<CounterPage>();
  driver.tap("taps: 0");
  other.show<CounterPage>();
  EXPECT_TRUE(other.driver().sees("taps: 0"));
  EXPECT_TRUE(driver.sees("taps: 1"));
}

TEST_F(AppTest, FilesOutliveTheService) {
  const std::string folder = world.addFolder("Trip");
  world.addFile("plan.txt", "text", folder);
  world.home.kill();
  world.home.start();
  world.inCloud([&](service::CloudCaller& cloud) {
    zelvar::DiskDirFileInfoListMsgReq request;
    request.set_dirkey(folder);
    request.set_load_type(1);
    EXPECT_EQ(cloud.ask<zelvar::DiskDirFileInfoListMsgRsp>(2222, request).files_size(), 1);
    EXPECT_EQ(world.home.content().read(base::sha1("text")), "text");
  });
}

TEST_F(AppTest, APhoneStartedOfflineKnowsIt) {
  const auto status = [] { return platform::NetworkFacts::current().status; };
  world.setOnline(false);
  phone.restart();
  EXPECT_EQ(phone.get(status), platform::NetworkFacts::none);
  world.setOnline(true);
  EXPECT_EQ(phone.get(status), platform::NetworkFacts::wifi);
}

}  // namespace
}  // namespace app::testing
