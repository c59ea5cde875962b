#pragma once

#include <QDateTime>
#include <QSize>
#include <optional>

namespace platform::media {

/// In degrees; south and west are negative.
struct Location {
  double latitude = 0;
  double longitude = 0;
  bool operator==(const Location&) const = default;
};

/// What a picture or video file says about itself.
struct MediaFacts {
  /// As it is shown: a turned picture has its sides swapped.
  QSize pixelSize{0, 0};
  /// Invalid when the file doesn't tell. In local time when it names no zone.
  QDateTime taken;
  std::optional<Location> location;
  double durationSeconds = 0;
  bool isScreenshot = false;
};

/// Nothing larger is decoded: a small file can claim any size.
constexpr int64_t kMaxPixels = 120'000'000;

}  // namespace platform::media
