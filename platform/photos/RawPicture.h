#pragma once

#include <string_view>

namespace platform::photos {

/// By the name's extension: a format of cameras, of which nobody here can read the picture.
bool isRawPicture(std::string_view fileName);

}  // namespace platform::photos
