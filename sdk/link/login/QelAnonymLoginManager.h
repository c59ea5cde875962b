#pragma once

#include "sdk/link/login/QelLoginManager.h"

/// Signs in without an account: the server makes up a uid, with a ticket and key for it.
class QelAnonymLoginManager final : public QelLoginManager {
 public:
  explicit QelAnonymLoginManager(QelContext* context);

  std::string getUid() override { return info(QelLoginInfoType::Uid); }
  bool isTransferRequestNeedEncrypt() override { return true; }

 protected:
  std::vector<QelLoginInfoType> storedKeys() const override;
  std::vector<QelLoginInfoType> loadedKeys() const override;
  OnReset onReset() const override { return OnReset::Keep; }
  bool reportsBeforeOnline() const override { return false; }
  void startLogin() override { loginWithKey(); }
  int requestKey() override;
};
