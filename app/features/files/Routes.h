#pragma once

namespace files {

/// Registers the handler of route::Folder. Called once at start, on the main thread.
void addRoutes();

}  // namespace files
