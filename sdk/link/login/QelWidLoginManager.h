#pragma once

#include "sdk/link/core/NotificationCenter.h"
#include "sdk/link/login/QelLoginManager.h"

/// Signs the installation in, under a number of its own. Renews its ticket whenever a session comes
/// up without one; less often while the server is overloaded.
class QelWidLoginManager final : public QelLoginManager, public Observer {
 public:
  explicit QelWidLoginManager(QelContext* context);

  /// Takes up the number that it has got before.
  void init() override;
  /// An installation does not sign out.
  int logout() override { return 0; }

  std::string getUin() override { return info(QelLoginInfoType::Uin); }
  std::string getUid() override { return info(QelLoginInfoType::Uid); }
  bool isTransferRequestNeedEncrypt() override { return true; }

  void notify(const std::string& name, const std::any& payload) override;
  const char* observerName() const override { return "QelWidLoginManager"; }

 protected:
  /// All that is in memory.
  std::vector<QelLoginInfoType> storedKeys() const override;
  void startLogin() override;
  int requestKey() override;

 private:
  void didGetWid(int64_t wid, const std::string& b2, const std::string& b2Key);

  /// On the SDK task only.
  int64_t lastRequest_ = 0;
  bool isBackendOverload_ = false;
};
