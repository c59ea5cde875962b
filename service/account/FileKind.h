#pragma once

#include <string_view>

namespace service {

/// The categories in which the client shows files.
enum class FileKind { none = 0, document = 1, picture = 2, audio = 3, film = 4, other = 5 };

/// By the extension of the name.
FileKind fileKind(std::string_view name);

}  // namespace service
