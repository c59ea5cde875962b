#include "platform/media/FfmpegPicture.h"

#include "platform/media/Ffmpeg.h"

namespace platform::media {
namespace {

/// FFmpeg takes a file whole.
constexpr qint64 kLargestFile = 256 << 20;

AVCodecID codecOf(const QString& extension) {
  if (extension == "webp") return AV_CODEC_ID_WEBP;
  return extension == "tif" ? AV_CODEC_ID_TIFF : AV_CODEC_ID_NONE;
}

}  // namespace

bool FfmpegPicture::decodes(const QString& extension) {
  return codecOf(extension) != AV_CODEC_ID_NONE;
}

QImage FfmpegPicture::decode(QIODevice& file, const QString& extension) {
  if (file.size() > kLargestFile) return {};
  const ffmpeg::Codec decoder = ffmpeg::openDecoder(codecOf(extension));
  const ffmpeg::Packet packet(av_packet_alloc());
  const ffmpeg::Frame frame(av_frame_alloc());
  // The decoder reads a little past the end, so the packet has to be of its own making.
  if (!decoder || av_new_packet(packet.get(), static_cast<int>(file.size())) < 0) return {};
  auto* const bytes = reinterpret_cast<char*>(packet->data);
  if (file.read(bytes, packet->size) != packet->size) return {};
  if (avcodec_send_packet(decoder.get(), packet.get()) < 0) return {};
  avcodec_send_packet(decoder.get(), nullptr);
  if (avcodec_receive_frame(decoder.get(), frame.get()) < 0) return {};
  return ffmpeg::toImage(*frame);
}

}  // namespace platform::media
