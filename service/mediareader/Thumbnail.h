#pragma once

#include <filesystem>
#include <optional>
#include <string>

namespace service {

/// A JPEG of the picture or video, upright, that fits into a square of the side, unless it is long;
/// nullopt when the file holds neither.
std::optional<std::string> makeThumbnail(const std::filesystem::path& file, int side);

}  // namespace service
