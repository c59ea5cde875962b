#pragma once

namespace clipboard {

/// Registers the handler of route::Clipboard. Called once at start, on the main thread.
void addRoutes();

}  // namespace clipboard
