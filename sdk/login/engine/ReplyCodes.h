#pragma once

#include <optional>

#include "sdk/login/store/AuthexWording.h"

/// What a reply code of the login server means to the session.
struct ReplyMeaning {
  enum Outcome { success, picture, challenge, smsCode, smsLoginCode, secGuid, failed, error };

  const char* logText;
  Outcome outcome;
  /// The result that goes with a failure or an error.
  int result = 0;
  /// Text and code of the error record, unless the server has sent its own.
  std::optional<AuthexWordingKey> wording = std::nullopt;
  /// The user has to correct the account, the password or what was typed.
  bool needsCorrection = false;
  uint16_t errorCode = 18;
};

/// For the codes 0 to 255, and 257 for a reply that the notice service has explained.
const ReplyMeaning& meaningOfReplyCode(int code);
