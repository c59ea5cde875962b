#pragma once

#include <atomic>

#include "sdk/link/login/QelLoginManager.h"

/// Signs in with what the chat app or the messenger has authorised: obtains a ticket without an
/// account, then the account behind the authorisation. Keeps the chat app's access token fresh.
class QelOAuthLoginManager final : public QelLoginManager {
 public:
  using QelLoginManager::QelLoginManager;

  /// Also 4: signed in, but for too long.
  QelLoginState getUserLoginState(const std::string& uin) override;

  std::string getUin() override { return getUid(); }
  /// Until the server has told it, made of the authorisation.
  std::string getUid() override;

  bool isTransferRequestNeedAuth() override { return true; }
  bool isTransferRequestNeedEncrypt() override { return true; }
  bool isAuthReady() override;
  /// The access token while it lasts, then the refresh token.
  bool getZmfTokenInfo(NEWZMF_PROTOCAL::ZmfTokenInfo& token) override;
  bool getRefreshTokenInfo(NEWZMF_PROTOCAL::ZmfTokenInfo& token) override;
  bool renewAccessToken() override;

  static constexpr auto kExpired = static_cast<QelLoginState>(4);

 protected:
  std::vector<QelLoginInfoType> storedKeys() const override;
  std::vector<QelLoginInfoType> loadedKeys() const override;
  OnReset onReset() const override { return OnReset::Forget; }
  bool reportsBeforeOnline() const override { return false; }
  void startLogin() override;
  int requestKey() override;

 private:
  /// The ticket has no account yet: only this request travels under it, and it is never stored.
  void requestUid(const std::string& b2, const std::string& b2Key);
  bool isTokenValid(const std::string& uin);
  void didGetUid(const QelLoginInfo& response);
  void getNewAccessToken();
  void didGetToken(const std::string& token, int64_t expireTime);
  void tokenSettled(bool isRenewed);
  /// Requests that waited for a token go on, if need be with the refresh token.
  void releaseRequests();
  bool isAccessTokenStillValid() const;
  bool fillToken(NEWZMF_PROTOCAL::ZmfTokenInfo& token, bool useAccessToken) const;

  /// While it asks for its account again, the login proves itself by what lasts longest.
  std::atomic<bool> showsRefreshToken_ = false;

  /// The requests for access tokens that belong to one attempt. On the SDK task only.
  struct Renewal {
    uint64_t attempt = 0;
    bool isUnderWay = false;
    /// Grows with each failure.
    base::Millis pause = std::chrono::seconds(1);
    /// Not on the wall clock: set back by a year, it would stop all renewals for as long.
    base::Millis next{0};
  } renewal_;
};
