#pragma once

#include "app/services/account/ZVServiceManager.h"

namespace tasks {

/// Connects the upload engine with the phone's files. Once at start, on main.
void startTransfers();
/// The per-user services: uploads, downloads and notes.
ZVServiceManager::Services services();

}  // namespace tasks
