#pragma once

#include <filesystem>
#include <optional>
#include <string>

namespace service {

/// A JPEG of the picture, upright, that fits into a square of the side; none when the file holds no
/// picture that we can read.
std::optional<std::string> makeThumbnail(const std::filesystem::path& picture, int side);

}  // namespace service
