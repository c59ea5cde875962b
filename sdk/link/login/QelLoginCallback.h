#pragma once

#include <cstdint>
#include <string>

#include "sdk/link/core/QelErrorInfos.h"
#include "sdk/link/core/QelLoginTypes.h"

/// Whoever signs in hears here how it went. On the SDK task; a new login may be started in any
/// call.
class QelLoginCallback {
 public:
  virtual ~QelLoginCallback() = default;

  virtual void loginSucceed(QelLoginType type, const QelLoginInfo& info) = 0;
  virtual void loginFail(const QelErrorInfos& error, const QelLoginInfo& info) = 0;
  virtual void logoutSucceed() = 0;
  virtual void logoutFail(const QelErrorInfos& error) = 0;
  /// The server does not accept the login any more; its message for the user.
  virtual void needReLogin(const std::string& message) = 0;
  virtual void accessTokenRenewed(const std::string& /*token*/, int64_t /*expireTime*/) {}
};
