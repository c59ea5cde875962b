#pragma once

#include <QDateTime>
#include <QSize>
#include <QString>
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

/// With what a picture was taken and how, in the words of photographers: "f/1.8", "1/60s". Empty
/// where the file doesn't tell.
struct Shot {
  QString device;
  QString iso;
  QString aperture;
  QString focalLength;
  QString exposure;
};

/// What a sound file says about itself.
struct SongFacts {
  QString singer;
  QString album;
  double durationSeconds = 0;
  /// The file holds a picture, which firstFrame() gives.
  bool hasCover = false;
};

/// Nothing larger is decoded: a small file can claim any size.
constexpr int64_t kMaxPixels = 120'000'000;

}  // namespace platform::media
