#include "service/account/DiskReserve.h"

#include <fcntl.h>

#include "base/Files.h"
#include "base/Log.h"

namespace service {
namespace {

constexpr int64_t kSize = 16 << 20;
constexpr uintmax_t kPlenty = 128 << 20;
/// Less than a large transaction may take.
constexpr uintmax_t kNearlyFull = 8 << 20;

uintmax_t spaceIn(const std::filesystem::path& folder) {
  std::error_code error;
  const std::filesystem::space_info space = std::filesystem::space(folder, error);
  return error ? kPlenty : space.available;
}

}  // namespace

DiskReserve::DiskReserve(std::filesystem::path file)
    : file_(std::move(file)), isHeld_(std::filesystem::exists(file_)) {
  // Also when there is one: it may be empty, from a disk that had no room, or from a copy.
  if (spaceIn(file_.parent_path()) > kPlenty) {
    const auto space = base::File::open(file_, base::FileMode::readWrite);
    isHeld_ = space && ::posix_fallocate(space->descriptor(), 0, kSize) == 0;
  }
  releaseWhenFull();
}

void DiskReserve::releaseWhenFull() {
  if (!isHeld_ || spaceIn(file_.parent_path()) > kNearlyFull) return;
  base::logWarning("cloud", "the disk is full; what can still be done is to delete");
  std::error_code ignored;
  std::filesystem::remove(file_, ignored);
  isHeld_ = false;
}

}  // namespace service
