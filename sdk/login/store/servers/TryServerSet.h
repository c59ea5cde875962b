#pragma once

#include <QVariantMap>
#include <array>
#include <optional>

#include "sdk/login/store/LoginDeployment.h"

/// How login frames travel: over TCP, or posted to the HTTP proxy.
enum class LoginTransport { bin = 0, http = 1 };

/// Five login servers in the order in which they are tried: the preferred one, a host name, the one
/// that answered last, a second host name, the one before that. It learns from replies. One thread
/// at a time.
class TryServerSet {
 public:
  /// The longest host that a set or a statistics record can hold.
  static constexpr qsizetype kLongestHost = 31;

  /// From what was stored, or without that from the deployment's addresses for the carrier.
  TryServerSet(LoginTransport transport, const std::optional<QVariantMap>& stored,
               const QString& carrier = {});

  /// None when nothing is left up to the last place; the next call then begins at the first.
  std::optional<LoginEndpoint> getRemortHost();
  /// The same, but stays where it is when nothing is left.
  std::optional<LoginEndpoint> getNextRemortHost();
  void resetTryOrder() { wNextHostIndex_ = 0; }

  /// `next` is what the reply suggests, if anything. False when `answered` is no usable server.
  bool updateDictIP(const LoginEndpoint& answered, const LoginEndpoint& next);
  /// The form in which it is stored.
  const QVariantMap& ServerSetDict() const { return stored_; }

 private:
  void store(size_t place, const LoginEndpoint& server);

  std::array<LoginEndpoint, 5> astHostList_;
  size_t wNextHostIndex_ = 0;
  QVariantMap stored_;
};
