#pragma once

#include <filesystem>

#include "service/account/Cloud.h"
#include "service/account/FileKind.h"

namespace service {

/// What a picture, film or song says about itself: date, place, size, length, singer, camera. Empty
/// when it says nothing or is damaged. Any thread.
ContentFacts readFacts(const std::filesystem::path& file, FileKind kind);

}  // namespace service
