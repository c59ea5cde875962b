#pragma once

namespace route {

/// Pushes the clipboard that the user's devices share.
struct Clipboard {};

}  // namespace route
