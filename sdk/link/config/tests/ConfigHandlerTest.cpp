#include "sdk/link/config/ConfigHandler.h"

#include <gtest/gtest.h>

#include "base/testing/TempFolder.h"
#include "sdk/tagged/UniAttribute.h"

namespace {

using Section = ConfigHandler::Section;

struct Application : QelGetConfigCallback {
  void getConfigSuccess(const std::map<std::string, qelkel::Bytes>&) override {}
  std::vector<std::string> extendDataKeys() override { return wanted; }
  std::vector<std::string> extendDataSubKeysForKey(const std::string&) override {
    return {"a", "missing"};
  }
  void didGetConfigDataSuccess(const std::map<std::string, Section>& data) override { got = data; }
  std::vector<std::string> wanted;
  std::map<std::string, Section> got;
};

class ServerConfiguration : public testing::Test {
 protected:
  void answer(const std::map<std::string, Section>& sections, const std::string& cookie = "") {
    ConfigHandler::Response response;
    response.cookie = cookie;
    for (const auto& [name, section] : sections) {
      qelgask::UniAttribute attributes;
      for (const auto& [key, value] : section) attributes.put(key, value);
      response.config[name] = attributes.encode();
    }
    handler.handleConfigData(response);
  }

  base::testing::TempFolder folder;
  std::shared_ptr<ConfigManager> config =
      std::make_shared<ConfigManager>(folder / "config.xml", base::Deployment());
  std::string bssid;
  ConfigHandler handler{config, [this] { return bssid; }};
};

TEST_F(ServerConfiguration, AppliesWhatItKnowsAndLeavesTheRest) {
  answer({{"QELSettting",
           {{"HeartbeatInterval", "600"},
            {"MaxPacketSize", "8"},
            {"SocketMaxSeg", "1400,1100"},
            {"AccPort", "80,,443"},
            {"CdnPort", ""},
            {"TcpParallelConnCount", "3"},
            {"Strategy", R"({"strategys":[{"id":"1","name":"n","alpha":"00-49"},
                             {"id":"2","name":"n","alpha":"0-99"},{"id":3}]})"}}},
          {"QELServerList",
           {{"OptimumIP", R"({"ips":[{"ip":"10.0.0.1","port":"80","apn":"2"},{"ip":7}]})"},
            {"BackupServer", R"({"ips":[]})"}}},
          {"WifiOptimalSer", {{"ip", "10.0.0.2"}, {"port", "443"}}},
          {"SafeModeSetting", {{"StartDuration", "-5"}, {"CrashClearItems", "3|4"}}},
          {"CLOUD_QELURL_WITLIST", {{"b", "two"}, {"a", "one"}}}},
         "cookie");
  const CommonParameter& settings = config->commParameter;
  const IpInfoCenter& center = config->ipInfoCenter;
  EXPECT_EQ(config->configCookie, "cookie");
  EXPECT_EQ(settings.heartbeatInterval, 600);
  EXPECT_EQ(settings.pingInterval, 270);
  EXPECT_EQ(settings.maxPacketSize, 8'388'608);
  EXPECT_EQ(settings.socketMaxSeg2, 1100);
  EXPECT_EQ(settings.socketMaxSeg3, 700);
  EXPECT_EQ(center.portList, (std::vector<uint16_t>{80, 0, 443}));
  EXPECT_EQ(center.cdnPortList, std::vector<uint16_t>{80});
  EXPECT_EQ(config->strategyCenter.strategies.size(), 1u);
  ASSERT_EQ(center.optimumIpList.size(), 2u);
  EXPECT_EQ(center.optimumIpList[0].apnType, QelAPNType::unicom);
  EXPECT_EQ(center.optimumIpList[1].ip, "");
  EXPECT_TRUE(center.wifiOptimumIpMap.empty()) << "not on Wi-Fi";
  EXPECT_EQ(config->safeModeCfg.startDuration, 15);
  EXPECT_EQ(config->safeModeCfg.crashClearItems, (std::vector<int32_t>{3, 4}));
  EXPECT_EQ(settings.urlWhiteList, (std::vector<std::string>{"one", "two"}));

  bssid = "b";
  answer({{"WifiOptimalSer", {{"ip", "10.0.0.2"}, {"port", "443"}}},
          {"QELSettting", {{"Strategy", R"({"strategys":[]})"}}}});
  EXPECT_EQ(center.wifiOptimumIpPort.at("b"), 443u);
  EXPECT_TRUE(config->strategyCenter.strategies.empty());
}

TEST_F(ServerConfiguration, RemembersEverySectionAndTellsTheApplicationTheNewOnes) {
  const auto application = std::make_shared<Application>();
  handler.setCallback(application);
  answer({{"first", {{"a", "1"}, {"b", "2"}}}, {"without a text", {}}});
  EXPECT_EQ(application->got,
            (std::map<std::string, Section>{{"first", {{"a", "1"}, {"b", "2"}}}}));
  application->wanted = {"second", "absent"};
  answer({{"second", {{"a", "3"}, {"b", "4"}}}, {"first", {{"a", "5"}}}});
  EXPECT_EQ(application->got, (std::map<std::string, Section>{{"second", {{"a", "3"}}}}));

  ConfigHandler later(config, [] { return ""; });
  later.init();
  EXPECT_EQ(later.allSections().at("first"), (Section{{"a", "5"}, {"b", "2"}}));
  EXPECT_EQ(later.allSections().at("second").size(), 2u);
}

TEST_F(ServerConfiguration, DamagedSectionsChangeNothing) {
  ConfigHandler::Response damaged;
  damaged.config["QELSettting"] = qelkel::Bytes("\x08\x00\x7f nonsense");
  handler.handleConfigData(damaged);
  EXPECT_EQ(config->commParameter.heartbeatInterval, 900);
}

}  // namespace
