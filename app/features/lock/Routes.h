#pragma once

namespace lock {

/// Registers the handlers of route::Security and route::SeparatePassword. Called once at start, on
/// the main thread.
void addRoutes();

}  // namespace lock
