#pragma once

#include <memory>

class ZelvarFile;

namespace route {

/// Pushes the details of a cloud file.
struct FileInfo {
  std::shared_ptr<ZelvarFile> file;
};

}  // namespace route
