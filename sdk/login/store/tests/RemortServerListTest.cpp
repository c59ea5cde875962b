#include "sdk/login/store/servers/RemortServerList.h"

#include "platform/net/NetworkFacts.h"
#include "sdk/login/store/tests/StoreFixture.h"

namespace {

class RemortServerListTest : public StoreFixture {
 protected:
  RemortServerListTest() {
    deployment.setText("login.tcp.addresses", "first:1");
    deployment.setText("login.tcp.addresses.mobile", "carrier:1");
    deployment.setText("login.tcp.names", "name:1");
    deployment.setText("login.http.addresses", "proxy:2");
  }
  static RemortServerList& list() { return info().stServerinfo; }
  static QString nextHosts(int count) {
    QStringList hosts;
    while (count-- > 0)
      hosts << list().getRemortHost().value_or(RemortServerList::Server{"-"}).host;
    return hosts.join(' ');
  }
};

TEST_F(RemortServerListTest, TheNextStartBeginsWithWhatWasLearnt) {
  for (const auto status : {platform::NetworkFacts::wifi, platform::NetworkFacts::cellular}) {
    afterRestart([&] {
      platform::NetworkFacts::set({.status = status});
      EXPECT_EQ(nextHosts(6), "first name first name first first");
      list().setNowIp({"answered", 1}, {"suggested", 1});
    });
    afterRestart([&] {
      platform::NetworkFacts::set({.status = status});
      EXPECT_EQ(nextHosts(5), "suggested name answered name first");
      list().setNowIp({"answered", 1}, {QString(32, 'x'), 1});
      EXPECT_EQ(nextHosts(4), "answered name name answered");
    });
  }
}

TEST_F(RemortServerListTest, TransportsAndCarriersHaveTheirOwnServers) {
  afterRestart([] {
    platform::NetworkFacts::set(
        {.status = platform::NetworkFacts::cellular, .carrierName = "中国移动"});
    EXPECT_EQ(nextHosts(1), "carrier");
    list().switchNetworkType();
    EXPECT_EQ(list().getNextRemortHost()->port, 2);
    list().resetTryOrder();
    EXPECT_EQ(nextHosts(1), "carrier");
  });
}

TEST_F(RemortServerListTest, FiveAccessPointsAreRemembered) {
  afterRestart([] {});
  for (int point = 0; point < 6; ++point) {
    machine.runFor(base::Millis(2'000));
    run([&] {
      list().switchWifi(QString::number(9 - point));
      nextHosts(1);
      list().setNowIp({"at" + QString::number(point), 1});
    });
  }
  afterRestart([] {
    list().switchWifi("8");
    EXPECT_EQ(nextHosts(1), "at1");
    list().switchWifi("9");
    EXPECT_EQ(nextHosts(1), "first");
  });
}

TEST_F(RemortServerListTest, AFixedHostHoldsForEveryAttempt) {
  afterRestart([] {
    EXPECT_FALSE(list().setHostType(RemortServerList::fixed, QString(32, 'x'), 5));
    ASSERT_TRUE(list().setHostType(RemortServerList::fixed, "test", 5));
    EXPECT_EQ(nextHosts(2), "test test");
    EXPECT_EQ(list().getRemortHost()->timeout, 10);
    EXPECT_EQ(list().getNextRemortHost()->timeout, 5);
    list().setHostTimeout(30);
    EXPECT_EQ(list().getNextRemortHost()->timeout, 30);
  });
}

}  // namespace
