#pragma once

#include "app/common/PartnerApps.h"

/// Signing in through the Gabblo chat app. Main thread.
namespace login {

inline bool canGabbloLogin() {
  return partners::supportsApi(partners::App::gabblo);
}

/// Asks the chat app for an authorisation code; only when canGabbloLogin().
inline void gabbloLogin() {}

}  // namespace login
