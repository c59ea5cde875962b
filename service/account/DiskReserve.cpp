#include "service/account/DiskReserve.h"

#include <fcntl.h>

#include "base/Files.h"
#include "base/Log.h"

namespace service {
namespace {

constexpr int64_t kSize = 16 << 20;
constexpr int64_t kPortion = 1 << 20;
constexpr int64_t kPartOfLog = kPortion / 8 * 7;  // file systems need some room themselves
constexpr uintmax_t kPlenty = 128 << 20;

uintmax_t spaceIn(const std::filesystem::path& folder) {
  std::error_code error;
  const std::filesystem::space_info space = std::filesystem::space(folder, error);
  return error ? kPlenty : space.available;
}

}  // namespace

DiskReserve::DiskReserve(std::filesystem::path file, std::filesystem::path log)
    : file_(std::move(file)), log_(std::move(log)) {
  if (spaceIn(file_.parent_path()) < kPortion) give(true);
  fill();
}

DiskReserve::~DiskReserve() {
  take();
}

void DiskReserve::fill() {
  if (!isWhole_ && spaceIn(file_.parent_path()) > kPlenty) isWhole_ = take();
}

/// As much as there is. The file may be one of an earlier run: whole, in part, or empty from a
/// copy.
bool DiskReserve::take() const {
  const auto file = base::File::open(file_, base::FileMode::readWrite);
  return file && ::posix_fallocate(file->descriptor(), 0, kSize) == 0;
}

void DiskReserve::leaveSome() {
  if (spaceIn(file_.parent_path()) < kPortion) free(true);
}

bool DiskReserve::free(bool mayTakeAll) {
  isWhole_ = false;
  const auto file = base::File::open(file_, base::FileMode::readWrite);
  if (!file || file->size() < kPortion + (mayTakeAll ? 0 : kSize / 2)) return false;
  base::logWarning("cloud", "the disk is full; what can still be done is to delete");
  return file->truncate(file->size() - kPortion);
}

bool DiskReserve::give(bool mayTakeAll) {
  const auto log = base::File::open(log_, base::FileMode::readWrite);
  return log && free(mayTakeAll) &&
         ::posix_fallocate(log->descriptor(), log->size(), kPartOfLog) == 0;
}

}  // namespace service
