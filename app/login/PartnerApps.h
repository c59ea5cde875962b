#pragma once

/// Signing in through the Gabblo chat app. The client has no SDK of that app, so the app counts as
/// not installed. Main thread.
namespace login {

inline bool canGabbloLogin() {
  return false;
}

/// Asks the chat app for an authorisation code; only when canGabbloLogin().
inline void gabbloLogin() {}

}  // namespace login
