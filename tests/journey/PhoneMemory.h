#pragma once

#include <filesystem>
#include <mutex>

#include "base/Deployment.h"
#include "sdk/link/core/QelLocalSystem.h"

namespace journey {

/// What the long connection asks of its phone: a good network, a foreground, and a file in which
/// values and accounts outlive the program. Any thread.
class PhoneMemory final : public QelLocalSystem {
 public:
  explicit PhoneMemory(std::filesystem::path folder);

  /// The account that signed in last; empty when there is none.
  std::string lastAccount(QelLoginType type);

  int get(std::map<std::string, std::string>& values) override;
  int save(const std::map<std::string, std::string>& values) override;
  void postNotification(const std::string&, const BridgeObject&) override {}
  void postNotification(const std::string&, const std::map<std::string, BridgeObject>&) override {}
  int getLoginInfo(QelLoginType type, const std::string& account, QelLoginInfo& info) override;
  int saveLoginInfo(QelLoginType type, const std::string& account,
                    const QelLoginInfo& info) override;
  int delLoginInfo(QelLoginType type, const std::string& account) override;
  int getLoginInfo(QelLoginType type, std::map<std::string, QelLoginInfo>& accounts) override;

 private:
  void read();
  void write() const;

  const std::filesystem::path folder_;
  std::mutex mutex_;
  std::map<std::string, std::string> values_;
  std::map<QelLoginType, std::map<std::string, QelLoginInfo>> accounts_;
};

}  // namespace journey
