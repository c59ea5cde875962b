#include "service/mediareader/FactReader.h"

#include "platform/media/Pictures.h"
#include "platform/media/Videos.h"
#include "sdk/cloud/protocol/item.pb.h"

namespace service {
namespace {

using platform::media::MediaFacts;
using platform::media::Shot;
using platform::media::SongFacts;

int64_t toMilliseconds(double seconds) {
  return std::llround(seconds * 1000);
}

std::string mediaFactsOf(const MediaFacts& facts) {
  zelvar::FileExtInfo media;
  if (facts.taken.isValid()) media.set_taken_time(facts.taken.toMSecsSinceEpoch());
  if (facts.location) {
    media.set_longitude(facts.location->longitude);
    media.set_latitude(facts.location->latitude);
  }
  if (facts.durationSeconds > 0) media.set_duration(toMilliseconds(facts.durationSeconds));
  media.set_width(static_cast<uint32_t>(facts.pixelSize.width()));
  media.set_height(static_cast<uint32_t>(facts.pixelSize.height()));
  return media.SerializeAsString();
}

std::string mediaFactsOf(const SongFacts& song) {
  zelvar::FileExtInfo media;
  if (song.durationSeconds > 0) media.set_duration(toMilliseconds(song.durationSeconds));
  if (!song.singer.isEmpty()) {
    media.mutable_music_info()->set_singer_name(song.singer.toStdString());
  }
  if (!song.album.isEmpty()) media.mutable_music_info()->set_album_name(song.album.toStdString());
  // Lists put the cover's address in its place.
  if (song.hasCover) media.mutable_music_info()->set_album_thumb_url("");
  return media.SerializeAsString();
}

std::string shotDetailsOf(const Shot& shot) {
  zelvar::PictureDetailItem details;
  details.set_take_device(shot.device.toStdString());
  details.set_picture_iso(shot.iso.toStdString());
  details.set_fnumber(shot.aperture.toStdString());
  details.set_focus_length(shot.focalLength.toStdString());
  details.set_exposure_time(shot.exposure.toStdString());
  return details.SerializeAsString();
}

}  // namespace

ContentFacts readFacts(const std::filesystem::path& file, FileKind kind) {
  const QString path = QString::fromStdString(file.string());
  if (kind == FileKind::picture) {
    const auto facts = platform::media::probePicture(path);
    if (facts) return {mediaFactsOf(*facts), shotDetailsOf(platform::media::probeShot(path))};
  }
  if (kind == FileKind::film) {
    if (const auto facts = platform::media::probeVideo(path)) return {mediaFactsOf(*facts), {}};
  }
  if (kind == FileKind::audio) {
    if (const auto song = platform::media::probeSong(path)) return {mediaFactsOf(*song), {}};
  }
  return {};
}

}  // namespace service
