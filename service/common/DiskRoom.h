#pragma once

#include <cstdint>
#include <filesystem>

namespace service {

/// The last of the disk is for its other users, and for what the service has to write to delete
/// something.
constexpr int64_t kKeptFree = 1 << 30;

/// How many bytes may still be written into the folder.
int64_t diskRoom(const std::filesystem::path& folder);

}  // namespace service
