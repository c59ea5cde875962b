#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "base/Deployment.h"
#include "base/Executor.h"
#include "base/FieldList.h"
#include "sdk/link/config/AppInfo.h"
#include "sdk/link/config/CommonParameter.h"
#include "sdk/link/config/IpInfoCenter.h"
#include "sdk/link/config/LogUploadInfo.h"
#include "sdk/link/config/QelStrategyCenter.h"
#include "sdk/link/config/SafeMode.h"

struct LoginConfig {
  /// Seconds that a token counts after it was made; 0 or less: the token's own end holds.
  int32_t stateExpireTimeForKX = 0;
  int32_t stateExpireTimeForGabblo = 0;
  std::string expiredTimeMsg = "由于您长时间未登录，为保护账号安全请重新登录";
  std::string reLoginMsg = "由于您密码已修改或存在盗号风险，为保护账号安全请重新登录";

  static constexpr auto fields() {
    using C = LoginConfig;
    return base::fieldList(xml::Field{"stateExpireTimeForKX", &C::stateExpireTimeForKX},
                           xml::Field{"stateExpireTimeForGabblo", &C::stateExpireTimeForGabblo},
                           xml::Field{"expiredTimeMsg", &C::expiredTimeMsg},
                           xml::Field{"reLoginMsg", &C::reLoginMsg});
  }
};

struct LogCtrlInfo {
  int32_t logLevel = 0;
  uint32_t logLevelEndTime = 0;

  static constexpr auto fields() {
    return base::fieldList(xml::Field{"logLevel", &LogCtrlInfo::logLevel},
                           xml::Field{"logLevelEndTime", &LogCtrlInfo::logLevelEndTime});
  }
};

/// The settings of the link and what it remembers from one start to the next, in one file. All
/// members belong to the link's main task, which reads and writes them directly; whoever changes a
/// stored one calls saveConfigToFile().
class ConfigManager {
 public:
  /// Reads nothing yet. The file is written on `saveTask`.
  ConfigManager(std::filesystem::path configPath, base::Deployment deployment,
                base::ExecutorPtr saveTask = base::makeExecutor("log"));
  /// The last snapshot is on the disk when this returns.
  ~ConfigManager();
  ConfigManager(const ConfigManager&) = delete;
  ConfigManager& operator=(const ConfigManager&) = delete;

  /// False when there is no readable file; then everything stays as it is. Values that only came
  /// from the deployment follow it when it has changed.
  bool loadConfigFromFile();
  /// Takes a snapshot now and writes it soon. Snapshots that still wait are replaced by newer ones.
  void saveConfigToFile();

  /// Takes the place of an earlier request of the server with the same time.
  void addLogUploadInfo(const LogUploadInfo& info);
  void delLogUploadInfo(const LogUploadInfo& info);

  /// The hosts, ports and keys of the cloud that this client belongs to.
  const base::Deployment deployment;

  AppInfo appInfo;
  std::string suid;
  /// The number of the user who is signed in.
  std::string uin;
  LogCtrlInfo logCtrlInfo;
  std::vector<LogUploadInfo> logUploadList;
  CommonParameter commParameter;
  LoginConfig loginConfig;
  IpInfoCenter ipInfoCenter;
  QelStrategyCenter strategyCenter;
  std::string deviceToken;
  uint32_t pushTime = 0;
  std::string configCookie;
  std::string businessConfig;
  QelDataSafeModeState safeModeState;
  QelDataSafeModeCfg safeModeCfg;

  /// These are not stored. 1 is the foreground.
  int32_t runMode = 1;
  bool pushEnabled = false;
  bool sendDeviceToken = false;
  bool autoTestMode = false;

  static constexpr auto fields() {
    using C = ConfigManager;
    return base::fieldList(
        xml::Field{"suid", &C::suid}, xml::Field{"uin", &C::uin},
        xml::Field{"appInfo", &C::appInfo}, xml::Field{"logCtrlInfo", &C::logCtrlInfo},
        xml::Field{"commParameter", &C::commParameter}, xml::Field{"deviceToken", &C::deviceToken},
        xml::Field{"loginConfig", &C::loginConfig}, xml::Field{"ipInfoCenter", &C::ipInfoCenter},
        xml::Field{"strategyCenter", &C::strategyCenter}, xml::Field{"pushTime", &C::pushTime},
        xml::HexField{"configCookie", &C::configCookie},
        xml::HexField{"businessConfig", &C::businessConfig},
        xml::Field{"logUploadList", &C::logUploadList, "logUploadInfo"},
        xml::Field{"TZDataSafeModeState", &C::safeModeState},
        xml::Field{"TZDataSafeModeCfg", &C::safeModeCfg}, xml::Field{"deployment", &C::deployed_});
  }

 private:
  class Writer;
  void followDeployment();

  const std::filesystem::path configPath_;
  const base::ExecutorPtr saveTask_;
  const std::shared_ptr<Writer> writer_;
  /// The settings of the deployment under which the file was written.
  std::map<std::string, std::string> deployed_;
};
