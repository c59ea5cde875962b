#pragma once

#include <map>
#include <string>
#include <vector>

#include "sdk/link/core/QelLocalSystem.h"

/// A phone whose facts a test sets.
class TestPhone final : public QelLocalSystem {
 public:
  int get(std::map<std::string, std::string>& values) override;
  int save(const std::map<std::string, std::string>& values) override;
  void postNotification(const std::string& name, const BridgeObject&) override;
  void postNotification(const std::string& name,
                        const std::map<std::string, BridgeObject>& payload) override;
  int getLoginInfo(QelLoginType, const std::string&, QelLoginInfo&) override { return 0; }
  int saveLoginInfo(QelLoginType, const std::string&, const QelLoginInfo&) override { return 0; }
  int delLoginInfo(QelLoginType, const std::string&) override { return 0; }
  int getLoginInfo(QelLoginType, std::map<std::string, QelLoginInfo>&) override { return 0; }

  std::map<std::string, std::string> facts;
  std::vector<std::string> notifications;
  std::map<std::string, BridgeObject> lastPayload;
};
