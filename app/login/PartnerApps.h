#pragma once

#include "app/common/PartnerApps.h"

/// Signing in through the Gabblo chat app. Main thread.
namespace login {

inline bool canGabbloLogin() {
  return partners::supportsApi(partners::App::gabblo);
}

/// The place to ask the chat app for an authorisation code. Never reached: without its SDK the app
/// counts as not installed.
inline void gabbloLogin() {}

}  // namespace login
