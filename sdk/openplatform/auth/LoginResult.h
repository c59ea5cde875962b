#pragma once

#include <QDateTime>
#include <QVariantMap>
#include <functional>

namespace openplatform {

/// How an authorisation ended, by whichever route.
struct LoginResult {
  enum class Outcome { granted, cancelled, failed, noNetwork };

  Outcome outcome = Outcome::failed;
  QString accessToken;
  /// May be missing.
  QString openId;
  QDateTime expirationDate;
  QString encryToken;
  /// What else the answer held.
  QVariantMap passData;
};

using LoginEnded = std::function<void(const LoginResult&)>;

}  // namespace openplatform
