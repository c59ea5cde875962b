#pragma once

#include <mutex>

/// Guards a few fields for a moment. Not for two scopes of one thread at once: that is CXPLockRW.
/// The app does not use it yet.
using CXPLock = std::mutex;
using CXPAutolock = std::lock_guard<CXPLock>;
