#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "sdk/link/config/ConfigManager.h"
#include "sdk/link/wire/Commands.h"

/// The application's ear for what the server sets. On the SDK task.
class QelGetConfigCallback {
 public:
  using Section = std::map<std::string, std::string>;

  virtual ~QelGetConfigCallback() = default;
  /// The sections as they came.
  virtual void getConfigSuccess(const std::map<std::string, qelkel::Bytes>& config) = 0;
  /// Which sections to decode; all when empty. And which keys of each.
  virtual std::vector<std::string> extendDataKeys() = 0;
  virtual std::vector<std::string> extendDataSubKeysForKey(const std::string& section) = 0;
  virtual void didGetConfigDataSuccess(const std::map<std::string, Section>& data) = 0;
};

/// Applies the settings that the server sends with heartbeats, keeps all of them for the next start
/// and hands the application its part. On the SDK task.
class ConfigHandler {
 public:
  using Response = NEWZMF_PROTOCAL::mobile_get_config_rsp;
  using Section = QelGetConfigCallback::Section;

  /// `wifiBssid` names the present Wi-Fi; empty off Wi-Fi.
  ConfigHandler(std::shared_ptr<ConfigManager> configManager,
                std::function<std::string()> wifiBssid);

  /// Reads what earlier responses have brought.
  void init();
  void setCallback(std::shared_ptr<QelGetConfigCallback> callback) {
    callback_ = std::move(callback);
  }
  void handleConfigData(const Response& response);
  /// Called after each response, for settings that somebody has to be told of.
  void setAppliedHook(std::function<void()> hook) { appliedHook_ = std::move(hook); }

  /// Everything that the server has ever set, by section.
  const std::map<std::string, Section>& allSections() const { return sections_; }

 private:
  bool applyConnectionSettings(const Section& section);
  bool applyServerList(const Section& section);
  bool applyWifiServer(const Section& section);
  bool applyLoginState(const Section& section);
  bool applySafeMode(const Section& section);
  void remember(const std::map<std::string, Section>& sections);
  void tellApplication(const Response& response, const std::map<std::string, Section>& sections);

  const std::shared_ptr<ConfigManager> config_;
  const std::function<std::string()> wifiBssid_;
  std::shared_ptr<QelGetConfigCallback> callback_;
  std::function<void()> appliedHook_;
  std::map<std::string, Section> sections_;
};
