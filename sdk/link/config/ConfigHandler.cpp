#include "sdk/link/config/ConfigHandler.h"

#include <algorithm>
#include <optional>

#include "base/Text.h"
#include "sdk/link/config/ServerLists.h"
#include "sdk/link/wire/Gask.h"
#include "sdk/link/wire/QelLog.h"
#include "sdk/runtime/XpSystem.h"
#include "sdk/tagged/UniAttribute.h"

namespace {

using Section = ConfigHandler::Section;
using P = CommonParameter;

/// The server's names of the numbers that need no second thought.
const std::vector<std::pair<const char*, int32_t P::*>> kNumbers = {
    {"ConnectionCount", &P::connectionCount},
    {"ConnectTimeout", &P::connectTimeout},
    {"SendTimeout", &P::sendTimeout},
    {"RecvTimeout", &P::recvTimeout},
    {"HeartbeatInterval", &P::heartbeatInterval},
    {"PingInterval", &P::pingInterval},
    {"RequestTimeout", &P::requestTimeout},
    {"MaxLogFileSize", &P::maxLogFileSize},
    {"LogCacheTime", &P::logCacheTime},
    {"AccReportCount", &P::accReportCount},
    {"AccReportSamples", &P::accReportSamples},
    {"AccReportInterval", &P::accReportInterval},
    {"AccErrorReportSamples", &P::accErrorReportSamples},
    {"DNSTimeout", &P::dnsTimeout},
    {"HandshakeTimeout", &P::handshakeTimeout},
    {"HeartbeatTimeout", &P::heartbeatTimeout},
    {"TimeoutRetryThreshold", &P::timeoutRetryThreshold},
    {"ResetBackgroundInterval", &P::resetBackgroundInterval},
    {"UpdateOptimumIpInterval", &P::updateLastIpInterval},
    {"NoneTcpRetryInterval", &P::noneTcpLastInterval},
    {"QelDiagnosisSamples", &P::reportSessoinFailSample},
    {"TestSpeedConnTime", &P::testSpeedConnTimeout},
    {"TestSpeedReqTimeOut", &P::testSpeedReqTimeout},
    {"OpenSessionTimeCost", &P::openSessionTimeCost},
    {"TestModeReqInterval", &P::testModeRequestInterval},
    {"OverLoadInterval", &P::overloadInterval},
    {"FailTolerantMaxTime", &P::failTolerantMaxTime},
};

/// Only the texts of a section count. None when it is damaged.
std::optional<Section> readSection(const std::string& sectionName, const std::string& bytes) {
  try {
    qelgask::UniAttribute attributes;
    attributes.decode(bytes);
    Section section;
    for (const std::string& name : attributes.names()) {
      try {
        attributes.get(name, section[name]);
      } catch (const std::exception& error) {
        qelError()("Setting config parse failed, exception=[%s]", error.what());
        section.erase(name);
      }
    }
    return section;
  } catch (const std::exception& error) {
    qelError()("decode config/%s error:%s", sectionName.c_str(), error.what());
    return std::nullopt;
  }
}

std::map<std::string, Section> readSections(const ConfigHandler::Response& response) {
  std::map<std::string, Section> sections;
  for (const auto& [name, bytes] : response.config) {
    if (auto section = readSection(name, bytes)) sections[name] = std::move(*section);
  }
  return sections;
}

void withText(const Section& section, const char* key,
              const std::function<void(const std::string&)>& apply) {
  const auto entry = section.find(key);
  if (entry != section.end()) apply(entry->second);
}

int number(const std::string& text) {
  return static_cast<int>(xp_strtoll(text));
}

std::vector<std::string> pieces(const std::string& text) {
  std::vector<std::string> result;
  for (const std::string_view piece : base::split(text, ',')) result.emplace_back(piece);
  if (!result.empty() && result.back().empty()) result.pop_back();
  return result;
}

void setPorts(const std::string& text, std::vector<uint16_t>& ports) {
  const auto list = pieces(text);
  if (list.empty()) return;
  ports.clear();
  for (const std::string& port : list) ports.push_back(static_cast<uint16_t>(number(port)));
}

std::vector<int32_t> items(const std::string& text) {
  std::vector<int32_t> result;
  for (const std::string_view item : base::split(text, '|')) {
    if (!item.empty()) result.push_back(number(std::string(item)));
  }
  return result;
}

std::vector<std::string> values(const Section& section) {
  std::vector<std::string> result;
  for (const auto& [key, value] : section) {
    qelInfo()("Get http url key:%s, url:%s", key.c_str(), value.c_str());
    result.push_back(value);
  }
  return result;
}

}  // namespace

ConfigHandler::ConfigHandler(std::shared_ptr<ConfigManager> configManager,
                             std::function<std::string()> wifiBssid)
    : config_(std::move(configManager)), wifiBssid_(std::move(wifiBssid)) {}

void ConfigHandler::init() {
  Response stored;
  if (const int result = UnpackGask(config_->businessConfig, stored); result != Gask::Ok) {
    qelError()("UnpackGask<ZMF_PROTOCAL::mobile_get_config_rsp> error ret:%d", result);
  }
  sections_ = readSections(stored);
}

void ConfigHandler::handleConfigData(const Response& response) {
  bool changed = !response.cookie.empty() && response.cookie != config_->configCookie;
  if (changed) {
    qelDebug()("recv config cookie is %zu bytes, old cookie:%zu bytes", response.cookie.size(),
               config_->configCookie.size());
    config_->configCookie = response.cookie;
  }

  const auto sections = readSections(response);
  const auto apply = [&](const char* name, const std::function<bool(const Section&)>& step) {
    const auto section = sections.find(name);
    if (section != sections.end() && step(section->second)) changed = true;
  };
  apply("QELSettting", [this](const Section& each) { return applyConnectionSettings(each); });
  apply("QELServerList", [this](const Section& each) { return applyServerList(each); });
  apply("WifiOptimalSer", [this](const Section& each) { return applyWifiServer(each); });
  apply("LoginState", [this](const Section& each) { return applyLoginState(each); });
  apply("SafeModeSetting", [this](const Section& each) { return applySafeMode(each); });
  apply("CLOUD_QELURL_WITLIST", [this](const Section& each) {
    config_->commParameter.urlWhiteList = values(each);
    return true;
  });
  apply("CLOUD_QELURL_BLKLIST", [this](const Section& each) {
    config_->commParameter.urlBlackList = values(each);
    return true;
  });
  if (response.config.empty()) {
    qelDebug()("handleBusinessConfig, configRsp.config.size() == 0");
  } else {
    remember(sections);
    changed = true;
  }
  if (changed) {
    qelDebug()("recv new config, configChanged:%d, saveConfigToFile", changed);
    config_->saveConfigToFile();
  }
  if (appliedHook_) appliedHook_();
  if (!response.config.empty()) tellApplication(response, sections);
}

bool ConfigHandler::applyConnectionSettings(const Section& section) {
  CommonParameter& settings = config_->commParameter;
  IpInfoCenter& center = config_->ipInfoCenter;
  for (const auto& [key, member] : kNumbers) {
    withText(section, key, [&](const std::string& text) { settings.*member = number(text); });
  }
  withText(section, "MaxPacketSize", [&](const std::string& text) {
    settings.maxPacketSize = static_cast<int32_t>(static_cast<uint32_t>(number(text)) << 20);
  });
  withText(section, "AccPort", [&](const std::string& text) { setPorts(text, center.portList); });
  withText(section, "CdnPort",
           [&](const std::string& text) { setPorts(text, center.cdnPortList); });
  withText(section, "TcpParallelConnCount", [&](const std::string& text) {
    center.tcpParallelConnectionCount = static_cast<uint32_t>(number(text));
  });
  withText(section, "HttpParallelConnCount", [&](const std::string& text) {
    center.httpParallelConnectionCount = static_cast<uint32_t>(number(text));
  });
  withText(section, "SocketMaxSeg", [&](const std::string& text) {
    const auto sizes = pieces(text);
    const auto steps = {&P::socketMaxSeg1, &P::socketMaxSeg2, &P::socketMaxSeg3};
    for (size_t i = 0; i < std::min(sizes.size(), steps.size()); ++i) {
      settings.**(steps.begin() + i) = number(sizes[i]);
    }
  });
  withText(section, "ReportLogServer",
           [&](const std::string& text) { settings.reportLogServer = text; });
  withText(section, "WifiAuthDetectSwitch",
           [&](const std::string& text) { settings.wifiAuthDetectSwitch = number(text) != 0; });
  withText(section, "WifiAuthURL", [&](const std::string& text) { settings.wifiAuthURL = text; });
  withText(section, "Strategy",
           [&](const std::string& text) { parseStrategyFromJson(text, config_->strategyCenter); });
  return true;
}

bool ConfigHandler::applyServerList(const Section& section) {
  IpInfoCenter& center = config_->ipInfoCenter;
  const auto read = [&](const char* key, QelIpType type, std::vector<IpInfo>& list) {
    withText(section, key, [&](const std::string& text) {
      qelDebug()("Get ip type %s from json:%s", key, text.c_str());
      parseIpListFromJson(text, type, list);
    });
  };
  read("OptimumIP", QelIpType::Optimum, center.optimumIpList);
  read("BackupServer", QelIpType::Backup, center.installedIpList());
  read("BackupReportServer", QelIpType::Backup, center.backupReportIpList);
  read("BackupPicReportServer", QelIpType::Backup, center.backupPicReportIpList);
  return true;
}

bool ConfigHandler::applyWifiServer(const Section& section) {
  const std::string bssid = wifiBssid_();
  if (bssid.empty()) {
    qelError()("handleWifiOptimalIp: current wifi bssid is empty");
    return false;
  }
  const auto ip = section.find("ip");
  const auto port = section.find("port");
  if (ip != section.end() && port != section.end()) {
    qelDebug()("WifiOptimalIp:%s port:%s", ip->second.c_str(), port->second.c_str());
    config_->ipInfoCenter.wifiOptimumIpMap[bssid] = ip->second;
    config_->ipInfoCenter.wifiOptimumIpPort[bssid] = static_cast<uint32_t>(number(port->second));
  }
  return true;
}

bool ConfigHandler::applyLoginState(const Section& section) {
  LoginConfig& login = config_->loginConfig;
  withText(section, "StateExpireTimeKX",
           [&](const std::string& text) { login.stateExpireTimeForKX = number(text); });
  withText(section, "StateExpireTimeGabblo",
           [&](const std::string& text) { login.stateExpireTimeForGabblo = number(text); });
  withText(section, "ExpireTimeMsg", [&](const std::string& text) { login.expiredTimeMsg = text; });
  withText(section, "ReLoginMsg", [&](const std::string& text) { login.reLoginMsg = text; });
  return true;
}

bool ConfigHandler::applySafeMode(const Section& section) {
  std::string received;
  for (const auto& [key, text] : section) received += "str" + key + "=" + text + ",";
  qelInfo()("SafeModeSetting %s", received.c_str());
  QelDataSafeModeCfg& safeMode = config_->safeModeCfg;
  const auto limit = [&](const char* key, int32_t& value) {
    withText(section, key, [&](const std::string& text) {
      if (number(text) >= 0) value = number(text);
    });
  };
  limit("StartDuration", safeMode.startDuration);
  limit("CrashMax", safeMode.crashMax);
  limit("LoginFailMax", safeMode.loginFailMax);
  withText(section, "CrashClearItems",
           [&](const std::string& text) { safeMode.crashClearItems = items(text); });
  withText(section, "LoginFailClearItems",
           [&](const std::string& text) { safeMode.loginFailClearItems = items(text); });
  withText(section, "RepairItems",
           [&](const std::string& text) { safeMode.repairItems = items(text); });
  withText(section, "DownloadURL", [&](const std::string& text) { safeMode.downloadURL = text; });
  return true;
}

/// Adds the response to all that came before and stores the whole.
void ConfigHandler::remember(const std::map<std::string, Section>& sections) {
  for (const auto& [name, section] : sections) {
    for (const auto& [key, value] : section) sections_[name][key] = value;
  }
  Response all;
  for (const auto& [name, section] : sections_) {
    qelgask::UniAttribute attributes;
    for (const auto& [key, value] : section) attributes.put(key, value);
    all.config[name] = attributes.encode();
  }
  const int result = PackGask(all, config_->businessConfig, 64 << 20);
  if (result != Gask::Ok)
    qelError()("PackGask ZMF_PROTOCAL::mobile_get_config_rsp error. ret:%d", result);
}

void ConfigHandler::tellApplication(const Response& response,
                                    const std::map<std::string, Section>& sections) {
  if (!callback_) return;
  const auto callback = callback_;
  const std::vector<std::string> names = callback->extendDataKeys();
  std::map<std::string, Section> wanted;
  for (const auto& [name, section] : sections) {
    if (names.empty() && !section.empty()) wanted[name] = section;
  }
  for (const std::string& name : names) {
    const auto section = sections.find(name);
    if (section == sections.end()) continue;
    for (const std::string& key : callback->extendDataSubKeysForKey(name)) {
      withText(section->second, key.c_str(),
               [&](const std::string& text) { wanted[name][key] = text; });
    }
  }

  callback->getConfigSuccess(response.config);
  callback->didGetConfigDataSuccess(wanted);
}
