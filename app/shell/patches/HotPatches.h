#pragma once

namespace shell {

/// The first step of a start: starts the patch engine, asks the service for a newer package and
/// then applies the installed one. On the main thread; waits for nothing.
void initFixora();

}  // namespace shell
