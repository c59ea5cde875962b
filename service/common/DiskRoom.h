#pragma once

#include <cstdint>
#include <filesystem>

namespace service {

/// How many bytes may still be written into the folder. The last of the disk is for its other
/// users, and for what the service has to write to delete something.
int64_t diskRoom(const std::filesystem::path& folder);

}  // namespace service
