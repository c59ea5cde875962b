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

void TestPhone::postNotification(const std::string& name, const BridgeObject&) {
  notifications.push_back(name);
}

void TestPhone::postNotification(const std::string& name,
                                 const std::map<std::string, BridgeObject>& payload) {
  notifications.push_back(name);
  lastPayload = payload;
}
