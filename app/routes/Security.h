#pragma once

namespace route {

/// Pushes the list with the screen lock and the separate password.
struct Security {};

}  // namespace route
