#pragma once

#include "sdk/link/login/QelLoginManager.h"

/// What the two kinds of login do alike that bring tickets of an account: they exchange one of them
/// for the link's own ticket, the B2.
class QelTicketLoginManager : public QelLoginManager {
 public:
  using QelLoginManager::QelLoginManager;

  std::string getUin() override { return info(QelLoginInfoType::Uin); }
  std::string getUid() override { return getUin(); }
  bool isTransferRequestNeedAuth() override { return true; }
  bool isTransferRequestNeedEncrypt() override { return true; }

 protected:
  int requestKey() override;
  /// False, and the token stays as it was, when there is no such ticket.
  bool fillToken(NEWZMF_PROTOCAL::ZmfTokenInfo& token, int32_t type, QelLoginInfoType ticket);
};

/// An account of the login SDK, whose driver carries the sign-in out: it names the account,
/// obtains the first B2 and ends the sign-in. Only an expired B2 is renewed here.
class QelAuthexManager final : public QelTicketLoginManager {
 public:
  using QelTicketLoginManager::QelTicketLoginManager;

  void setUin(const std::string& uin);
  /// Requests that waited for the A2 go on.
  void ticketsSettled();

  /// The A2 under the B2 key, for those who must not see it; empty without either.
  std::string getEncryptedA2();

  bool isAuthReady() override;
  bool getZmfTokenInfo(NEWZMF_PROTOCAL::ZmfTokenInfo& token) override;

 protected:
  std::vector<QelLoginInfoType> storedKeys() const override;
  std::vector<QelLoginInfoType> loadedKeys() const override;
  OnReset onReset() const override { return OnReset::Forget; }
  bool reportsBeforeOnline() const override { return false; }
  void startLogin() override { setCurrentUin(getUin(), true); }
};

/// An account that comes with a session ticket and its key. Nothing of it is stored.
class QelCtLoginManager final : public QelTicketLoginManager {
 public:
  using QelTicketLoginManager::QelTicketLoginManager;

  bool isAuthReady() override;
  bool getZmfTokenInfo(NEWZMF_PROTOCAL::ZmfTokenInfo& token) override;

 protected:
  void startLogin() override { loginWithKey(); }
};
