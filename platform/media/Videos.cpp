#include "platform/media/Videos.h"

#include <QRegularExpression>
#include <QTransform>
#include <algorithm>

#include "platform/media/Ffmpeg.h"
#include "platform/text/TextDecoding.h"

namespace platform::media {
namespace {

/// Guards against files that hold packets without end and never a picture.
constexpr int kMaxPackets = 2000;

/// Cameras put a vendor's prefix before some keys.
QString tagEndingIn(const AVFormatContext& input, const char* ending) {
  const AVDictionaryEntry* entry = nullptr;
  while ((entry = av_dict_get(input.metadata, "", entry, AV_DICT_IGNORE_SUFFIX))) {
    if (QByteArray(entry->key).endsWith(ending)) return QString::fromUtf8(entry->value);
  }
  return {};
}

double secondsOf(const AVFormatContext& input) {
  return input.duration > 0 ? double(input.duration) / AV_TIME_BASE : 0;
}

/// Some containers keep the tags with the stream.
QByteArray songTag(const AVFormatContext& input, const AVStream& sound, const char* name) {
  const AVDictionaryEntry* entry = av_dict_get(input.metadata, name, nullptr, 0);
  if (!entry) entry = av_dict_get(sound.metadata, name, nullptr, 0);
  return entry ? QByteArray(entry->value) : QByteArray();
}

/// An ID3v1 tag ends after 30 bytes, also in the middle of a character.
QByteArray withoutHalfCharacter(const QByteArray& tag) {
  constexpr qsizetype kShortTag = 30;
  if (tag.size() != kShortTag) return tag;
  for (const int half : {0, 1, 2, 3}) {
    if (tag.chopped(half).isValidUtf8()) return tag.chopped(half);
  }
  qsizetype end = 0;
  while (end < kShortTag) end += static_cast<uint8_t>(tag[end]) > 0x7F ? 2 : 1;
  return tag.chopped(end - kShortTag);
}

/// Old programs write tags in the encoding of their system. The library takes these for Latin-1, or
/// gives the bytes as they are. Null for a tag that can only be Unicode.
QByteArray systemBytes(const QByteArray& tag) {
  if (!tag.isValidUtf8()) return tag.simplified();
  const QString text = QString::fromUtf8(tag);
  const bool isLatin = std::ranges::all_of(text, [](QChar unit) { return unit <= u'\xFF'; });
  return isLatin ? text.toLatin1().simplified() : QByteArray();
}

/// Decoded together: a single name hardly tells its encoding.
QStringList songTags(const AVFormatContext& input, const AVStream& sound,
                     std::initializer_list<const char*> names) {
  QStringList tags;
  QByteArrayList bytes;
  for (const char* name : names) {
    const QByteArray tag = withoutHalfCharacter(songTag(input, sound, name));
    bytes << systemBytes(tag);
    tags << (bytes.last().isNull() ? QString::fromUtf8(tag).trimmed()
                                   : QString::fromLatin1(bytes.last()));
  }
  const auto decoded = platform::decodeText(bytes.join('\n') + '\n');
  // Of the Western encodings, Latin-1 is as likely as any.
  if (!decoded || std::ranges::none_of(decoded->text, [](QChar unit) { return unit > u'\u036F'; }))
    return tags;
  const QStringList lines = decoded->text.split('\n');
  for (qsizetype i = 0; i < tags.size(); ++i) {
    if (!bytes[i].isNull()) tags[i] = lines[i];
  }
  return tags;
}

/// "+39.9042+116.4074/"
std::optional<Location> locationOf(const AVFormatContext& input) {
  static const QRegularExpression pattern(R"(^([+-]\d\d?(?:\.\d+)?)([+-]\d{1,3}(?:\.\d+)?))");
  for (const char* key : {"location.ISO6709", "location"}) {
    const auto match = pattern.match(tagEndingIn(input, key));
    if (match.hasMatch())
      return Location{match.captured(1).toDouble(), match.captured(2).toDouble()};
  }
  return std::nullopt;
}

ffmpeg::Frame decodeFirstFrame(AVFormatContext& input, const AVStream& stream) {
  const ffmpeg::Codec decoder = ffmpeg::openDecoder(stream);
  if (!decoder) return nullptr;
  const ffmpeg::Packet packet(av_packet_alloc());
  ffmpeg::Frame frame(av_frame_alloc());
  for (int i = 0; i < kMaxPackets && av_read_frame(&input, packet.get()) >= 0; ++i) {
    if (packet->stream_index == stream.index) avcodec_send_packet(decoder.get(), packet.get());
    av_packet_unref(packet.get());
    if (avcodec_receive_frame(decoder.get(), frame.get()) == 0) return frame;
  }
  avcodec_send_packet(decoder.get(), nullptr);  // what the decoder has held back
  return avcodec_receive_frame(decoder.get(), frame.get()) == 0 ? std::move(frame) : nullptr;
}

QSize displaySizeOf(const AVStream& stream) {
  const QSize stored(stream.codecpar->width, stream.codecpar->height);
  return ffmpeg::rotationOf(stream) % 180 == 0 ? stored : stored.transposed();
}

}  // namespace

std::optional<VideoTrack> probeVideoTrack(const QString& path) {
  const ffmpeg::Input input = ffmpeg::openInput(path);
  const AVStream* const stream = input ? ffmpeg::videoStream(*input) : nullptr;
  if (!stream) return std::nullopt;
  // Not every container tells the rate of each stream.
  const int64_t own = stream->codecpar->bit_rate;
  const AVRational frames = stream->avg_frame_rate;
  return VideoTrack{displaySizeOf(*stream), static_cast<double>(own > 0 ? own : input->bit_rate),
                    frames.den > 0 ? av_q2d(frames) : 0};
}

std::optional<MediaFacts> probeVideo(const QString& path) {
  const ffmpeg::Input input = ffmpeg::openInput(path);
  const AVStream* const stream = input ? ffmpeg::videoStream(*input) : nullptr;
  if (!stream) return std::nullopt;
  MediaFacts facts;
  facts.pixelSize = displaySizeOf(*stream);
  facts.taken = QDateTime::fromString(tagEndingIn(*input, "creation_time"), Qt::ISODateWithMs);
  facts.location = locationOf(*input);
  facts.durationSeconds = secondsOf(*input);
  return facts;
}

std::optional<SongFacts> probeSong(const QString& path) {
  const ffmpeg::Input input = ffmpeg::openInput(path);
  const AVStream* const sound = input ? ffmpeg::streamOf(*input, AVMEDIA_TYPE_AUDIO) : nullptr;
  if (!sound) return std::nullopt;
  const QStringList tags = songTags(*input, *sound, {"artist", "album", "title"});
  return SongFacts{.singer = tags[0],
                   .album = tags[1],
                   .durationSeconds = secondsOf(*input),
                   .hasCover = ffmpeg::streamOf(*input, AVMEDIA_TYPE_VIDEO) != nullptr};
}

QImage firstFrame(const QString& path, const Target& target) {
  const ffmpeg::Input input = ffmpeg::openInput(path);
  const AVStream* const stream = input ? ffmpeg::streamOf(*input, AVMEDIA_TYPE_VIDEO) : nullptr;
  const ffmpeg::Frame frame = stream ? decodeFirstFrame(*input, *stream) : nullptr;
  if (!frame) return {};
  return target.shrink(
      ffmpeg::toImage(*frame).transformed(QTransform().rotate(ffmpeg::rotationOf(*stream))));
}

bool hasPlayableAudio(const QString& path) {
  const ffmpeg::Input input = ffmpeg::openInput(path);
  if (!input) return false;
  const AVStream* const sound = ffmpeg::streamOf(*input, AVMEDIA_TYPE_AUDIO);
  return sound && ffmpeg::openDecoder(*sound);
}

}  // namespace platform::media
