#pragma once

#include <filesystem>

#include "base/Deployment.h"
#include "platform/ciphers/EcKeyPair.h"
#include "platform/ciphers/RsaKey.h"

namespace service {

/// The key pairs of the login service. Never changes; any thread.
struct LoginKeys {
  platform::EcKeyPair exchange;
  /// Signs notices.
  platform::RsaKey notice;
  /// Shared by the applications that hand a login to one another; the service only makes it.
  platform::RsaKey handOver;

  /// Both throw when the library or the disk refuses.
  static LoginKeys generate(int noticeBits = 2048);
  static LoginKeys loadOrMake(const std::filesystem::path& folder);

  /// Writes all that clients need to reach a login service with these keys on one port.
  void describe(base::Deployment& settings, const std::string& address, uint16_t port) const;
};

}  // namespace service
