#pragma once

#include "sdk/login/wire/VerificationTlvs.h"

namespace service {

/// A computation that costs whoever guesses passwords some time for each guess. Any thread.
struct Challenge {
  static constexpr uint32_t kFarthest = 10'000;

  /// The answer lies so far behind the start value.
  explicit Challenge(uint32_t distance);

  AuthexTlv_0x122 question;
  QByteArray answer;
};

}  // namespace service
