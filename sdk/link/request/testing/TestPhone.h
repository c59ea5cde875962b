#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "sdk/link/core/QelLocalSystem.h"

/// A phone whose facts a test sets, and that remembers who has signed in.
class TestPhone final : public QelLocalSystem {
 public:
  int get(std::map<std::string, std::string>& values) override;
  int save(const std::map<std::string, std::string>& values) override;
  void postNotification(const std::string& name, const BridgeObject&) override;
  void postNotification(const std::string& name,
                        const std::map<std::string, BridgeObject>& payload) override;
  int getLoginInfo(QelLoginType type, const std::string& account, QelLoginInfo& info) override;
  int saveLoginInfo(QelLoginType type, const std::string& account,
                    const QelLoginInfo& info) override;
  int delLoginInfo(QelLoginType type, const std::string& account) override;
  int getLoginInfo(QelLoginType type, std::map<std::string, QelLoginInfo>& stored) override;

  std::map<std::string, std::string> facts;
  /// Who has signed in, by account.
  std::map<QelLoginType, std::map<std::string, QelLoginInfo>> accounts;
  /// Runs before an account is saved.
  std::function<void()> willSaveLoginInfo;
  std::vector<std::string> notifications;
  /// What came with the last notification, if it was one number or text.
  BridgeObject lastObject;
  std::map<std::string, BridgeObject> lastPayload;
};
