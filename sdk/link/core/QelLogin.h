#pragma once

#include <atomic>
#include <cstdint>
#include <string>

#include "sdk/link/core/QelCommandNames.h"
#include "sdk/link/core/QelLoginTypes.h"

namespace NEWZMF_PROTOCAL {
struct ZmfTokenInfo;
}

/// The current login, as requests and sessions see it: which ticket, key and token a packet
/// carries. The login managers implement it. Called on the SDK task and on callers' threads.
class QelLogin {
 public:
  virtual ~QelLogin() = default;

  std::atomic<QelLoginType> loginType = QelLoginType::Nonlogin;

  virtual void init() {}
  /// Ends whatever is running; with true the login information in memory goes too.
  virtual void reset(bool clearLoginInfo) = 0;
  virtual int logout() = 0;

  virtual std::string getLoginInfoByType(QelLoginInfoType type) = 0;
  virtual void setLoginInfoByType(QelLoginInfoType type, const std::string& value) = 0;
  virtual void storeLoginInfo() {}
  /// The account's number as text; may be empty.
  virtual std::string getUin() = 0;
  virtual std::string getUid() = 0;
  virtual int64_t getWid() = 0;

  virtual bool isTransferRequestNeedAuth() = 0;
  virtual bool isTransferRequestNeedEncrypt() = 0;
  virtual bool isAuthReady() = 0;
  virtual bool isEncryptKeyReady() = 0;
  /// Starts obtaining a new B2 ticket and key; "QelB2KeyIsReady" is posted once they are there.
  virtual void renewEncryptKey() = 0;
  /// False when the login has no token.
  virtual bool getZmfTokenInfo(NEWZMF_PROTOCAL::ZmfTokenInfo& token) = 0;
  /// The token that asks for a new access token; false for logins without access tokens.
  virtual bool getRefreshTokenInfo(NEWZMF_PROTOCAL::ZmfTokenInfo&) { return false; }
  /// Drops the access token and asks for a new one. False, and nothing done, for logins without
  /// access tokens (all but the chat app's). "QelB2KeyIsReady" is posted once the new one is there.
  virtual bool renewAccessToken() { return false; }
  /// The server demands a new sign-in.
  virtual void needReLogin(const std::string& message) = 0;

  virtual const QelCommandNames& commandNames() const = 0;
};
