#pragma once

#include "sdk/login/engine/TlvStore.h"
#include "sdk/login/wire/LoginFrame.h"

/// One request of the login command with all that it takes to send it again. Which records it
/// carries, and in which order, stands in a table. On the login queue.
struct LoginStep {
  /// The flag of the password login that follows a login by SMS.
  static constexpr uint8_t kAfterSmsLogin = 32;

  LoginSubCommand subCommand;
  /// Records made of the step's arguments. They are not stored.
  TlvList given{};
  /// Encrypts the inner block and opens the tickets of the reply; null for a step without a ticket.
  QByteArray ticketKey{};
  uint8_t loginFlag = 0;
  uint32_t dwCalUsed = 0;

  /// For the log line of a resend. Null for a step that is not sent again when its connection is
  /// lost: the server may have acted on it.
  const char* resendName() const;
  bool spendsPasswordTicket() const;

  /// Null when a record that the request needs is missing or too large. Records that describe the
  /// device are made and stored on the way.
  QByteArray body(TlvStore& store, uint32_t uin,
                  const std::optional<QByteArray>& ecdhBackSig) const;
};
