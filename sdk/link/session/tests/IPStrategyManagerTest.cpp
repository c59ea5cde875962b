#include "sdk/link/session/IPStrategyManager.h"

#include <gtest/gtest.h>

#include <functional>

#include "sdk/link/config/ConfigManager.h"
#include "sdk/link/session/QelDNSManager.h"
#include "sdk/link/session/testing/LinkMachine.h"

namespace {

/// The candidates that a phone gets when it asks by itself, one after the other.
class Candidates : public testing::Test {
 protected:
  Candidates() {
    machine.deployment.setText("access.cdn", "10.7.0.1");
    restart();
  }

  void restart() {
    machine.stop();
    machine.start();
    machine.phone->facts["networkstatus"] = "4";
    machine.phone->facts["apn"] = "2";
  }
  void inLink(const std::function<void(IPStrategyManager&, ConfigManager&)>& step) {
    machine.onTask([&](WholeLink& link) {
      step(*link.context.ipStrategyManager, *link.context.configManager);
    });
  }
  static std::string name(const IPInfoModel& model) {
    return std::string(ToString(model.protocol)) + " " + ToString(model.type) + " " + model.ip;
  }
  /// All there are when each fails in turn.
  static std::vector<std::string> untilNoneIsLeft(IPStrategyManager& strategy) {
    std::vector<std::string> names;
    for (;;) {
      std::vector<IPInfoModel> batch;
      strategy.getCandidateIPs(batch, false, false);
      if (batch.empty()) return names;
      for (const IPInfoModel& model : batch) {
        names.push_back(name(model));
        EXPECT_NE(model.port, 0) << names.back();
        strategy.update(model, QelIpStatus::Fail, "");
      }
    }
  }

  LinkMachine machine;
};

TEST_F(Candidates, FailInTurnAndTheOneThatWorksComesFirstNextTime) {
  inLink([](IPStrategyManager& strategy, ConfigManager& config) {
    config.ipInfoCenter.tcpParallelConnectionCount = 1;
    config.ipInfoCenter.httpParallelConnectionCount = 1;
    config.ipInfoCenter.optimumIpList = {{.apnType = QelAPNType::unicom, .ip = "10.5.0.1"},
                                         {.apnType = QelAPNType::cmcc, .ip = "10.5.0.2"}};
    strategy.reload();
    EXPECT_EQ(
        untilNoneIsLeft(strategy),
        (std::vector<std::string>{"Tcp Optimum 10.5.0.1", "Http Optimum 10.5.0.1",
                                  "Tcp Dns 10.0.0.1", "Http Dns 10.0.0.1", "Tcp Backup 10.0.0.3",
                                  "Http Backup 10.0.0.3", "Http CDN 10.7.0.1"}));
    strategy.reload();
    std::vector<IPInfoModel> batch;
    strategy.getCandidateIPs(batch, false, false);
    strategy.update(batch.front(), QelIpStatus::Success, "10.5.0.1");
  });
  restart();
  inLink([](IPStrategyManager& strategy, ConfigManager& config) {
    config.ipInfoCenter.tcpParallelConnectionCount = 2;
    strategy.reload();
    std::vector<IPInfoModel> batch;
    strategy.getCandidateIPs(batch, false, false);
    ASSERT_EQ(batch.size(), 1u);
    EXPECT_EQ(name(batch[0]), "Tcp Latest 10.5.0.1");
    strategy.getCandidateIPs(batch, false, false);
    EXPECT_EQ(batch.size(), 1u) << "nothing races against a known address";
    // Unless it takes too long.
    strategy.getCandidateIPs(batch, true, false);
    EXPECT_GT(batch.size(), 1u);
  });
}

TEST_F(Candidates, BelongToTheNetwork) {
  struct Case {
    const char* what;
    const char* apn;
    std::function<void(IPStrategyManager&, IpInfoCenter&)> prepare;
    std::string first;
  };
  const auto nothing = [](IPStrategyManager&, IpInfoCenter&) {};
  const std::vector<Case> cases = {
      {"a backup for the carrier", "1", nothing, "Tcp Backup 10.0.0.2"},
      {"Wi-Fi behind an unknown carrier", "4", nothing, "Tcp Backup 10.0.0.3"},
      {"Wi-Fi behind a known one", "4",
       [](auto&, auto& center) { center.bssid2carrier["home"] = "3"; }, "Tcp Backup 10.0.0.4"},
      {"the server's address for this Wi-Fi", "4",
       [](auto&, auto& center) {
         center.wifiOptimumIpMap["home"] = "10.6.0.1";
         center.wifiOptimumIpPort["home"] = 443;
       },
       "Tcp Optimum 10.6.0.1"},
      {"a backup for a network that there is not", "4",
       [](auto&, auto& center) {
         center.installedIpList() = {{.apnType = static_cast<QelAPNType>(36), .ip = "10.6.0.2"},
                                     {.apnType = QelAPNType::cmcc, .ip = "10.6.0.3"}};
       },
       "Tcp Backup 10.6.0.3"},
      {"free traffic", "2",
       [](auto&, auto& center) {
         center.setFreeIp(QelAPNType::unicom, {{.ip = "10.8.0.1", .port = 1}});
       },
       "Tcp Free 10.8.0.1"},
      {"settings that leave nothing to try", "2",
       [](auto&, auto& center) {
         center.portList = {0};
         center.tcpParallelConnectionCount = center.httpParallelConnectionCount = 0;
       },
       "Http Backup 10.0.0.3"},
      {"no connections at all, as the server's -1 is stored", "2",
       [](auto&, auto& center) {
         center.tcpParallelConnectionCount = center.httpParallelConnectionCount = UINT32_MAX;
       },
       "Http Backup 10.0.0.3"},
      {"HTTP only", "2", [](auto& strategy, auto&) { strategy.isHttpOnly = true; },
       "Http Backup 10.0.0.3"},
      {"a test server", "2",
       [](auto& strategy, auto&) {
         strategy.isDevMode = true;
         strategy.devIp = "10.9.0.1";
       },
       "Tcp DEV 10.9.0.1"},
  };
  machine.deployment.setText("access.domain.1", "");
  for (const Case& each : cases) {
    restart();
    machine.phone->facts["apn"] = each.apn;
    inLink([&](IPStrategyManager& strategy, ConfigManager& config) {
      each.prepare(strategy, config.ipInfoCenter);
      strategy.reload();
      const auto names = untilNoneIsLeft(strategy);
      ASSERT_FALSE(names.empty()) << each.what;
      EXPECT_EQ(names.front(), each.first) << each.what;
    });
  }
}

TEST_F(Candidates, ATestServerIsNotRemembered) {
  inLink([](IPStrategyManager& strategy, ConfigManager& config) {
    strategy.isDevMode = true;
    strategy.devIp = "10.9.0.1";
    strategy.reload();
    std::vector<IPInfoModel> batch;
    strategy.getCandidateIPs(batch, false, false);
    strategy.update(batch.front(), QelIpStatus::Success, "10.9.0.1");
    EXPECT_TRUE(config.ipInfoCenter.latestIp.empty());
  });
}

TEST_F(Candidates, NamesAreLookedUpOnceForEachNetwork) {
  int asked = 0;
  machine.onTask([&](WholeLink& link) {
    link.context.dnsManager =
        std::make_shared<QelDNSManager>(&link.context, [&](const std::string& host) {
          ++asked;
          return std::vector<std::string>(host == "known" ? 1 : 0, "10.3.0.1");
        });
  });
  const auto lookUp = [&](const std::string& host, const std::string& bssid) {
    std::string address;
    machine.onTask([&](WholeLink& link) {
      link.context.dnsManager->getIPByDomain(host, QelAPNType::wifi, bssid);
      address = link.context.dnsManager->getIPByDomain(host, QelAPNType::wifi, bssid);
    });
    return address;
  };
  EXPECT_EQ(lookUp("known", "home"), "");
  machine.pass(base::Millis(10));
  EXPECT_EQ(lookUp("known", "home"), "10.3.0.1");
  EXPECT_EQ(asked, 1);
  lookUp("known", "office");
  lookUp("unknown", "home");
  machine.pass(base::Millis(10));
  EXPECT_EQ(lookUp("unknown", "home"), "") << "and asks again";
  machine.pass(base::Millis(10));
  EXPECT_EQ(asked, 4);
  machine.phone->facts["networkstatus"] = "1";
  lookUp("other", "home");
  machine.pass(base::Millis(10));
  EXPECT_EQ(asked, 4) << "without a network";
}

}  // namespace
