#pragma once

#include <QImage>

#include "platform/media/MediaFacts.h"
#include "platform/media/Pictures.h"

/// Video and sound files from outside. Any thread.
namespace platform::media {

struct VideoTrack {
  /// As it is shown: a turned video has its sides swapped.
  QSize displaySize{0, 0};
  double bitsPerSecond = 0;
  double framesPerSecond = 0;
};

// Both nullopt when the file is no video.
std::optional<VideoTrack> probeVideoTrack(const QString& path);
std::optional<MediaFacts> probeVideo(const QString& path);
/// Upright; null when no frame can be decoded. Of a sound file, its cover.
QImage firstFrame(const QString& path, const Target& target = {});
/// nullopt when there is no sound in the file.
std::optional<SongFacts> probeSong(const QString& path);
/// The file holds sound for which there is a decoder.
bool hasPlayableAudio(const QString& path);

}  // namespace platform::media
