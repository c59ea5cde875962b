#include "sdk/transfer/upload/xpProgressInfo.h"

#include <algorithm>
#include <numeric>

#include "base/Clock.h"
#include "base/RandomSource.h"

namespace {

constexpr size_t kMostSamples = 10;
constexpr int64_t kSampleMs = 200;
/// Below this speed nothing is told.
constexpr int64_t kLeastSpeed = 10;

}  // namespace

int64_t xpProgressInfo::uploadSize() const {
  int64_t size = uploadedSize_;
  for (const auto& [offset, unit] : units_) size += unit.sliceProgress;
  return size;
}

void xpProgressInfo::setUploadedSize(int64_t bytes) {
  uploadedSize_ = std::max<int64_t>(0, bytes);
  units_.clear();
}

void xpProgressInfo::updateProgress(int64_t offset) {
  const auto unit = units_.find(offset);
  if (unit == units_.end()) return;
  uploadedSize_ += unit->second.sliceSize;
  units_.erase(unit);
}

std::optional<xpProgressInfo::Figures> xpProgressInfo::updateProgress(int64_t offset,
                                                                      int64_t sliceProgress,
                                                                      int64_t sliceSize) {
  const auto [unit, isNew] = units_.try_emplace(offset);
  if (!isNew && unit->second.sliceProgress == sliceProgress) return std::nullopt;
  unit->second = {std::max(unit->second.sliceProgress, sliceProgress), sliceSize};

  const auto sample = takeSample();
  if (!sample) return std::nullopt;
  samples_.push_back(*sample);
  if (samples_.size() > kMostSamples) samples_.pop_front();
  const int64_t speed = std::accumulate(samples_.begin(), samples_.end(), int64_t{0}) /
                        static_cast<int64_t>(samples_.size());
  if (speed <= kLeastSpeed) return std::nullopt;
  return Figures{std::min(fileSize_, uploadSize()), speed, exSpeed(speed)};
}

/// The speed since the last sample; none when that was only a moment ago.
std::optional<int64_t> xpProgressInfo::takeSample() {
  const int64_t now = base::clock().monotonicMs();
  const int64_t size = uploadSize();
  int64_t sample = 0;
  if (lastSize_ != 0) {
    const int64_t elapsed = now - lastTimeMs_;
    if (elapsed <= kSampleMs) return std::nullopt;
    sample = std::max<int64_t>(0, (size - lastSize_) * 1000 / elapsed);
  }
  lastSize_ = size;
  lastTimeMs_ = now;
  return sample;
}

int64_t xpProgressInfo::exSpeed(int64_t speed) const {
  constexpr double kHalfway = 2'097'152;
  const auto h = static_cast<double>(speed);
  double extra = h - h * kHalfway / (0.6 * h + kHalfway);
  if (speedLimit_ != 0) extra = std::max(extra, h - static_cast<double>(speedLimit_));
  const auto percent = static_cast<int64_t>(96 + base::random().below(4));
  return static_cast<int64_t>(extra) * percent / 100;
}
