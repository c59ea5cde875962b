#pragma once

#include <map>
#include <string>
#include <vector>

#include "sdk/link/core/QelLocalSystem.h"

/// A phone whose facts a test sets, and that remembers who has signed in. On Wi-Fi, in the
/// foreground, until told otherwise.
class FakePhone final : public QelLocalSystem {
 public:
  std::map<std::string, std::string> facts = {{"networkstatus", "5"}, {"apn", "4"},
                                              {"wifibssid", "home"},  {"platform", "1"},
                                              {"runmode", "1"},       {"deviceinfo", "a phone"}};
  std::map<QelLoginType, std::map<std::string, QelLoginInfo>> accounts;
  std::vector<std::string> notifications;

  int get(std::map<std::string, std::string>& values) override {
    for (auto& [key, value] : values) {
      if (const auto fact = facts.find(key); fact != facts.end()) value = fact->second;
    }
    return 0;
  }
  int save(const std::map<std::string, std::string>& values) override {
    for (const auto& [key, value] : values) facts[key] = value;
    return 0;
  }
  void postNotification(const std::string& name, const BridgeObject&) override {
    notifications.push_back(name);
  }
  void postNotification(const std::string& name,
                        const std::map<std::string, BridgeObject>&) override {
    notifications.push_back(name);
  }
  int getLoginInfo(QelLoginType type, const std::string& account, QelLoginInfo& info) override {
    const QelLoginInfo& stored = accounts[type][account];
    for (auto& [key, value] : info) {
      if (const auto entry = stored.find(key); entry != stored.end()) value = entry->second;
    }
    return 0;
  }
  int saveLoginInfo(QelLoginType type, const std::string& account,
                    const QelLoginInfo& info) override {
    for (const auto& [key, value] : info) accounts[type][account][key] = value;
    return 0;
  }
  int delLoginInfo(QelLoginType type, const std::string& account) override {
    accounts[type].erase(account);
    return 0;
  }
  int getLoginInfo(QelLoginType type, std::map<std::string, QelLoginInfo>& found) override {
    found = accounts[type];
    return 0;
  }
};
