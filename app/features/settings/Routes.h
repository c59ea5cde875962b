#pragma once

namespace settings {

/// Registers the routes that lead to the settings. Once, at start, on the main thread.
void addRoutes();

}  // namespace settings
