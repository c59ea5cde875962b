#pragma once

#include <filesystem>
#include <string>

namespace base {

/// Differs once somebody has written to the file or replaced it, even if its date was put back;
/// empty without a file. Any thread.
std::string fileState(const std::filesystem::path& path);

}  // namespace base
