#pragma once

#include "sdk/login/wire/AuthexTlv.h"

/// Makes the empty record for a tag of the login steps; the engine fills those that describe the
/// device. Any thread.
struct AuthexTlvFactory {
  /// Never null: a tag without a class gives a plain AuthexTlv.
  static AuthexTlvPtr initTlvWithTag(uint16_t tag);
};
