#pragma once

namespace photos {

/// Registers the handlers of route::Photos and route::PlaceEditor. Called once at start, on the
/// main thread.
void addRoutes();

}  // namespace photos
