#include "service/account/DiskReserve.h"

#include <fcntl.h>

#include "base/Files.h"
#include "base/Log.h"

namespace service {
namespace {

constexpr int64_t kSize = 16 << 20;
constexpr int64_t kPortion = 1 << 20;
/// What others find behind each use.
constexpr int64_t kLeft[] = {kSize / 2, 2 * kPortion, kPortion, 0};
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
  if (spaceIn(file_.parent_path()) < kPortion) give(Use::start);
  fill();
}

DiskReserve::~DiskReserve() {
  take();
}

void DiskReserve::fill() {
  if (!isWhole_ && spaceIn(file_.parent_path()) > kPlenty) isWhole_ = take();
}

/// The file may be one of an earlier run: whole, in part, or empty from a copy.
bool DiskReserve::take() const {
  const auto file = base::File::open(file_, base::FileMode::readWrite);
  for (int64_t at = 0; at < kSize; at += kPortion) {
    if (!file || ::posix_fallocate(file->descriptor(), at, kPortion) != 0) return false;
  }
  return true;
}

void DiskReserve::leaveSome() {
  if (spaceIn(file_.parent_path()) < kPortion) free(Use::start);
}

bool DiskReserve::free(Use use) {
  isWhole_ = false;
  const auto file = base::File::open(file_, base::FileMode::readWrite);
  if (!file || file->size() < kPortion + kLeft[static_cast<size_t>(use)]) return false;
  base::logWarning("cloud", "the disk is full; what can still be done is to delete");
  return file->truncate(file->size() - kPortion);
}

bool DiskReserve::isInLog() const {
  constexpr uintmax_t kUsualLog = 8 << 20;
  std::error_code missing;
  return std::filesystem::file_size(log_, missing) > kUsualLog && !missing;
}

bool DiskReserve::give(Use use) {
  const auto log = base::File::open(log_, base::FileMode::readWrite);
  return log && free(use) && ::posix_fallocate(log->descriptor(), log->size(), kPartOfLog) == 0;
}

}  // namespace service
