#pragma once

/// What requests of the login SDK answer at once, and what failures are reported with.
namespace AuthexResult {
enum : int {
  sent = 0,
  networkError = 1,
  /// Of a request: the stored credential does not decode. Only then is it worth deleting.
  badCredential = 5,
  /// The session is busy, or not in the state that the request needs.
  wrongState = 6,
  /// Something that the request needs is missing, or the server has refused it.
  refused = 16,
  internalError = 17,
  cancelled = 18,
  noConnection = 19,
  noAccount = 22,
};
}  // namespace AuthexResult

/// What the password of a login is.
namespace AuthexLoginFlag {
enum : int {
  text = 1,
  digest = 3,          // its MD5
  rememberedOld = 7,   // another name for the next
  remembered = 16,     // the stored password signature; without one, the bytes given
  afterSmsLogin = 32,  // the digest that a login by SMS has agreed on
};
}  // namespace AuthexLoginFlag
