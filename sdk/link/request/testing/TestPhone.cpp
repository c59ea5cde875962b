#include "sdk/link/request/testing/TestPhone.h"

int TestPhone::get(std::map<std::string, std::string>& values) {
  for (auto& [key, value] : values) {
    if (const auto fact = facts.find(key); fact != facts.end()) value = fact->second;
  }
  return 0;
}

int TestPhone::save(const std::map<std::string, std::string>& values) {
  for (const auto& [key, value] : values) facts[key] = value;
  return 0;
}

void TestPhone::postNotification(const std::string& name, const BridgeObject& object) {
  notifications.push_back(name);
  lastObject = object;
}

void TestPhone::postNotification(const std::string& name,
                                 const std::map<std::string, BridgeObject>& payload) {
  notifications.push_back(name);
  lastPayload = payload;
}

int TestPhone::getLoginInfo(QelLoginType type, const std::string& account, QelLoginInfo& info) {
  const QelLoginInfo& stored = accounts[type][account];
  for (auto& [key, value] : info) {
    if (const auto entry = stored.find(key); entry != stored.end()) value = entry->second;
  }
  return 0;
}

int TestPhone::saveLoginInfo(QelLoginType type, const std::string& account,
                             const QelLoginInfo& info) {
  if (willSaveLoginInfo) willSaveLoginInfo();
  for (const auto& [key, value] : info) accounts[type][account][key] = value;
  return 0;
}

int TestPhone::delLoginInfo(QelLoginType type, const std::string& account) {
  accounts[type].erase(account);
  return 0;
}

int TestPhone::getLoginInfo(QelLoginType type, std::map<std::string, QelLoginInfo>& stored) {
  stored = accounts[type];
  return 0;
}
