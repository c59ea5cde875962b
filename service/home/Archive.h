#pragma once

#include <string>

#include "service/account/Cloud.h"
#include "service/content/Content.h"

namespace service {

/// Unpacks a stored zip, RAR or 7z archive; its files lie in the store afterwards. Blocks.
Unpacked unpackArchive(Content& content, const std::string& sha);

}  // namespace service
