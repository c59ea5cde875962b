#include "sdk/link/config/ConfigManager.h"

#include <gtest/gtest.h>

#include "base/Files.h"
#include "base/Simulation.h"
#include "base/testing/TempFolder.h"

namespace {

base::Deployment deployment() {
  base::Deployment settings;
  settings.setText("access.ports", "4001, 4002");
  settings.setText("access.backups.1", "10.0.0.1,10.0.0.2,10.0.0.3");
  settings.setText("store.url", "http://store/page");
  return settings;
}

class Configuration : public testing::Test {
 protected:
  /// Runs on the settings of a fresh start, and again after a restart.
  void restart(const std::function<void(ConfigManager&)>& work) {
    machine_.call(program_, [&] {
      ConfigManager config(path(), settings);
      config.loadConfigFromFile();
      work(config);
    });
    machine_.run();
  }
  void writeFile(const std::string& children) {
    ASSERT_TRUE(base::replaceFile(path(), "<config>" + children + "</config>"));
  }
  std::filesystem::path path() const { return folder_ / "config.xml"; }

  base::Deployment settings = deployment();

 private:
  base::testing::TempFolder folder_;
  base::Simulation machine_{1};
  base::Simulation::Program program_ = machine_.start("phone");
};

TEST_F(Configuration, FollowsTheDeploymentButKeepsWhatTheServerSent) {
  settings.setText("log.server", "127.0.0.1:4001");
  settings.setText("portal.url", "http://127.0.0.1:4001/portal");
  restart([](ConfigManager& config) {
    config.appInfo.appType = 1;
    config.commParameter.wifiAuthURL = "http://the.servers/choice";
    config.ipInfoCenter.latestIp["0_4_home"] = {.ip = "10.0.0.1", .port = 4001};
    config.saveConfigToFile();
  });
  restart([](ConfigManager& config) { EXPECT_EQ(config.ipInfoCenter.latestIp.size(), 1u); });

  settings.setText("access.ports", "5001");
  settings.setText("access.backups.1", "10.0.0.9");
  settings.setText("log.server", "127.0.0.1:5001");
  settings.setText("portal.url", "http://127.0.0.1:5001/portal");
  restart([](ConfigManager& config) {
    EXPECT_EQ(config.ipInfoCenter.accessPorts(), std::vector<uint16_t>{5001});
    EXPECT_EQ(config.ipInfoCenter.installedIpList().front().ip, "10.0.0.9");
    EXPECT_TRUE(config.ipInfoCenter.latestIp.empty());
    EXPECT_EQ(config.commParameter.reportLogServer, "127.0.0.1:5001");
    EXPECT_EQ(config.commParameter.wifiAuthURL, "http://the.servers/choice");
    config.ipInfoCenter.portList = {7000};
    config.saveConfigToFile();
  });

  settings.setText("access.ports", "6001");
  restart([](ConfigManager& config) {
    EXPECT_EQ(config.ipInfoCenter.accessPorts(), std::vector<uint16_t>{7000});
  });
}

TEST_F(Configuration, ASaveThatStillWaitsIsNeitherLostNorPassedBy) {
  restart([this](ConfigManager& old) {
    old.pushTime = 7;
    old.saveConfigToFile();
    {
      ConfigManager next(path(), settings);
      next.loadConfigFromFile();
      EXPECT_EQ(next.pushTime, 7u);
      next.pushTime = 8;
      next.saveConfigToFile();
    }
    EXPECT_NE(base::readFile(path()).value_or("").find("<pushTime>8<"), std::string::npos);
  });
}

TEST_F(Configuration, SurvivesARestart) {
  restart([](ConfigManager& config) {
    EXPECT_EQ(config.commParameter.heartbeatInterval, 900);
    EXPECT_TRUE(config.safeModeCfg.crashClearItems.empty());
    config.appInfo.appType = 1;
    config.uin = "1042";
    config.configCookie = std::string("\x0A\x00\xFF", 3);
    config.loginConfig.reLoginMsg = "a < b & \"c\"";
    config.commParameter.connectTimeout = -1;
    config.commParameter.wifiAuthDetectSwitch = false;
    config.commParameter.urlWhiteList = {"one", "", "three"};
    config.safeModeState.filterFeedKey = {{"a", {"1", "2"}}, {"b", {}}};
    config.strategyCenter.strategies["2001"] = {"2001", "trial", "00", "49", true};
    config.logUploadList = {{.time = 5, .ip = "10.1.1.1", .port = 65'535}};
    IPInfoModel model{.ip = "10.9.9.9", .port = 443, .apnInUse = QelAPNType::wifi, .apnInfo = "b"};
    model.status = QelIpStatus::Success;
    config.ipInfoCenter.latestIp[model.getKey()] = model;
    config.ipInfoCenter.bssid2carrier = {{"a", ""}, {"b", "5"}};
    config.saveConfigToFile();
  });
  restart([](ConfigManager& config) {
    EXPECT_EQ(config.uin, "1042");
    EXPECT_EQ(config.configCookie, std::string("\x0A\x00\xFF", 3));
    EXPECT_EQ(config.loginConfig.reLoginMsg, "a < b & \"c\"");
    EXPECT_EQ(config.commParameter.connectTimeout, -1);
    EXPECT_EQ(config.commParameter.seconds(&CommonParameter::connectTimeout), base::Millis(20'000));
    EXPECT_FALSE(config.commParameter.wifiAuthDetectSwitch);
    EXPECT_EQ(config.commParameter.urlWhiteList, (std::vector<std::string>{"one", "", "three"}));
    EXPECT_EQ(config.safeModeState.filterFeedKey.at("a"), (std::vector<std::string>{"1", "2"}));
    EXPECT_EQ(config.safeModeCfg.crashClearItems, (std::vector<int32_t>{1, 5}));
    EXPECT_EQ(config.safeModeCfg.downloadURL, "http://store/page");
    EXPECT_TRUE(config.strategyCenter.hasStrategy("2001", "1042"));
    EXPECT_EQ(config.strategyCenter.curStrategy("1042"), "") << "not followed since the start";
    ASSERT_EQ(config.logUploadList.size(), 1u);
    EXPECT_EQ(config.logUploadList[0].port, 65'535);
    const IPInfoModel latest = config.ipInfoCenter.latestIp.at("LatestIP_tcp_4_b");
    EXPECT_EQ(latest.ip, "10.9.9.9");
    EXPECT_EQ(latest.status, QelIpStatus::Init);
    EXPECT_EQ(config.ipInfoCenter.bssid2carrier.at("b"), "5")
        << "hidden by the empty one before it";
    EXPECT_EQ(config.ipInfoCenter.installedIpList().size(), 3u);
  });
}

TEST_F(Configuration, ReadsWhatItCanAndKeepsTheRest) {
  writeFile(
      "<uin></uin><pushTime>x</pushTime><configCookie>0a1b</configCookie>"
      "<commParameter><pingInterval>12</pingInterval><heartbeatInterval>soon</heartbeatInterval>"
      "<wifiAuthDetectSwitch>2</wifiAuthDetectSwitch>"
      "<lastIpTime><pair><key>k</key><value>7</value></pair><pair><key>no value</key></pair>"
      "<pair><key>late</key><value>8</value></pair></lastIpTime></commParameter>"
      "<ipInfoCenter><portList><port>70000</port></portList><cdnPortList/></ipInfoCenter>"
      "<TZDataSafeModeCfg><startDuration>0</startDuration></TZDataSafeModeCfg>");
  restart([](ConfigManager& config) {
    EXPECT_EQ(config.pushTime, 0u);
    EXPECT_EQ(config.configCookie, "");
    EXPECT_EQ(config.commParameter.pingInterval, 12);
    EXPECT_EQ(config.commParameter.heartbeatInterval, 900);
    EXPECT_TRUE(config.commParameter.wifiAuthDetectSwitch);
    EXPECT_EQ(config.commParameter.lastIpTimes, (std::map<std::string, int32_t>{{"k", 7}}));
    EXPECT_EQ(config.ipInfoCenter.portList, std::vector<uint16_t>{4464});
    EXPECT_TRUE(config.ipInfoCenter.cdnPortList.empty());
    EXPECT_EQ(config.safeModeCfg.startDuration, 15);
  });
  for (const char* damaged : {"", "<config><uin>1", "not xml"}) {
    ASSERT_TRUE(base::replaceFile(path(), damaged));
    restart([](ConfigManager& config) {
      EXPECT_EQ(config.uin, "");
      EXPECT_EQ(config.ipInfoCenter.portList, (std::vector<uint16_t>{4001, 4002}));
    });
  }
}

TEST_F(Configuration, StrategiesHoldForTheEndOfTheNumber) {
  const QelStrategy half{.uinMin = "00", .uinMax = "49"};
  for (const auto& [uin, holds] :
       {std::pair{"1042", true}, {"1089", false}, {"7", false}, {"42", true}, {"", false}}) {
    EXPECT_EQ(half.hasStrategy(uin), holds) << uin;
  }
  QelStrategyCenter center;
  center.strategies = {{"1", {"1", "all", "00", "99"}}, {"2", {"2", "half", "00", "49"}}};
  EXPECT_TRUE(center.useStrategy("1", "42"));
  EXPECT_EQ(center.curStrategy("42"), "") << "everybody's strategy is no trial";
  EXPECT_TRUE(center.useStrategy("2", "42"));
  EXPECT_EQ(center.curStrategy("42"), "2");
}

TEST_F(Configuration, ANewUploadRequestReplacesOnlyTheServersOwn) {
  restart([](ConfigManager& config) {
    config.addLogUploadInfo({.time = 9, .filePath = "old"});
    config.addLogUploadInfo({.time = 9, .filePath = "new"});
    config.addLogUploadInfo({.feedbackContent = "one", .batchId = 1});
    config.addLogUploadInfo({.feedbackContent = "two", .batchId = 2});
    ASSERT_EQ(config.logUploadList.size(), 3u);
    EXPECT_EQ(config.logUploadList[0].filePath, "new");
    config.delLogUploadInfo({.time = 9, .filePath = "other"});
    EXPECT_EQ(config.logUploadList.size(), 2u);
  });
}

TEST_F(Configuration, ChoosesABackupForTheNetwork) {
  restart([](ConfigManager& config) {
    config.appInfo.appType = 1;
    IpInfoCenter& center = config.ipInfoCenter;
    const auto pick = [&](const std::string& skip, QelAPNType apn) {
      return center.getBackUpIp(BackupIpType::Access, skip, apn).ip;
    };
    EXPECT_EQ(pick("", QelAPNType::cmcc), "10.0.0.1");
    EXPECT_EQ(pick("10.0.0.1", QelAPNType::cmcc), "10.0.0.2");
    EXPECT_EQ(pick("10.0.0.2", QelAPNType::unicom), "10.0.0.3");
    EXPECT_EQ(pick("", QelAPNType::wifi), "10.0.0.2");
    EXPECT_EQ(center.getBackUpIp(BackupIpType::Report, "", QelAPNType::cmcc).ip, "");

    center.bssid2carrier = {{"a", "3"}, {"b", "3"}, {"c", "33"}};
    center.latestIp["LatestIP_tcp_4_a"] = {.ip = "10.5.5.5", .port = 1};
    EXPECT_EQ(center.getLatest4WifiIp(QelProtocol::Tcp, "b").ip, "10.5.5.5");
    EXPECT_EQ(center.getLatest4WifiIp(QelProtocol::Tcp, "c").ip, "");
    EXPECT_EQ(center.getLatest4WifiIp(QelProtocol::Http, "b").ip, "");

    QelProtocol protocol = QelProtocol::Tcp;
    QelAPNType apn = QelAPNType::wifi;
    std::string bssid = "kept";
    EXPECT_FALSE(IPInfoModel::parseIPInfoModelKey("LatestIP_http_", protocol, apn, bssid));
    EXPECT_TRUE(IPInfoModel::parseIPInfoModelKey("LatestIP_http_1", protocol, apn, bssid));
    EXPECT_EQ(protocol, QelProtocol::Http);
    EXPECT_EQ(apn, QelAPNType::cmcc);
    EXPECT_EQ(bssid, "kept");
  });
}

}  // namespace
