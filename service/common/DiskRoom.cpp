#include "service/common/DiskRoom.h"

#include <algorithm>

namespace service {

int64_t diskRoom(const std::filesystem::path& folder) {
  std::error_code error;
  const std::filesystem::space_info space = std::filesystem::space(folder, error);
  if (error) return 0;
  return std::max<int64_t>(0, static_cast<int64_t>(space.available) - kKeptFree);
}

}  // namespace service
