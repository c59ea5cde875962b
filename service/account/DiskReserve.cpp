#include "service/account/DiskReserve.h"

#include <fcntl.h>

#include "base/Files.h"
#include "base/Log.h"

namespace service {
namespace {

constexpr int64_t kSize = 16 << 20;
constexpr uintmax_t kPlenty = 128 << 20;
/// Free space that a large transaction may use up.
constexpr uintmax_t kNearlyFull = 8 << 20;

uintmax_t spaceIn(const std::filesystem::path& folder) {
  std::error_code error;
  const std::filesystem::space_info space = std::filesystem::space(folder, error);
  return error ? kPlenty : space.available;
}

}  // namespace

DiskReserve::DiskReserve(std::filesystem::path file) : file_(std::move(file)) {
  adapt();
}

void DiskReserve::adapt() {
  const uintmax_t space = spaceIn(file_.parent_path());
  if (!isHeld_ && space > kPlenty) {
    // There may be one of an earlier run: whole, or empty from a copy.
    const auto file = base::File::open(file_, base::FileMode::readWrite);
    isHeld_ = file && ::posix_fallocate(file->descriptor(), 0, kSize) == 0;
  }
  std::error_code ignored;
  if (space > kNearlyFull || !std::filesystem::remove(file_, ignored)) return;
  base::logWarning("cloud", "the disk is full; what can still be done is to delete");
  isHeld_ = false;
}

}  // namespace service
