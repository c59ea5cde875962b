#pragma once

namespace shell {

/// Registers what patch scripts may call and replace; docs/PATCHES.md lists it. Once, at start, on
/// the main thread.
void openClassesToPatches();

}  // namespace shell
