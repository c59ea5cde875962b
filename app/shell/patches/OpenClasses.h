#pragma once

namespace shell {

/// Registers what patch scripts may call and replace; docs/PATCHES.md tells how they are used.
/// Once, at start, on the main thread.
void openClassesToPatches();

// Its parts, in the order in which the classes build on one another.
void openViews();
void openServices();
void openScreens();

}  // namespace shell
