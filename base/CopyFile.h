#pragma once

#include <filesystem>

namespace base {

/// Copies one file over whatever lies at the target; false unless the whole content has arrived.
/// What has arrived by then stays. Any thread.
[[nodiscard]] bool copyFile(const std::filesystem::path& from, const std::filesystem::path& to);

}  // namespace base
