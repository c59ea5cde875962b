#include "platform/media/Ffmpeg.h"

extern "C" {
#include <libavutil/display.h>
#include <libavutil/pixdesc.h>
#include <libswscale/swscale.h>
}

#include <QFile>
#include <cmath>
#include <mutex>

#include "platform/media/MediaFacts.h"

namespace platform::media::ffmpeg {
namespace {

constexpr const char* kContainers =
    "mov,matroska,avi,flv,asf,mpeg,mpegts,rm,ogg,mp3,aac,wav,flac,amr,aiff,caf";

}  // namespace

Input openInput(const QString& path) {
  static std::once_flag silenced;
  std::call_once(silenced, av_log_set_level, AV_LOG_QUIET);

  AVDictionary* options = nullptr;
  av_dict_set(&options, "format_whitelist", kContainers, 0);
  av_dict_set(&options, "protocol_whitelist", "file", 0);
  AVFormatContext* opened = nullptr;
  const QByteArray url = "file:" + QFile::encodeName(path);
  const int result = avformat_open_input(&opened, url.constData(), nullptr, &options);
  av_dict_free(&options);
  if (result < 0) return nullptr;
  Input input(opened);

  // Finding the streams' facts may decode frames already.
  std::vector<AVDictionary*> limits(input->nb_streams, nullptr);
  for (AVDictionary*& limit : limits) av_dict_set_int(&limit, "max_pixels", kMaxPixels, 0);
  const int found = avformat_find_stream_info(opened, limits.empty() ? nullptr : limits.data());
  for (AVDictionary*& limit : limits) av_dict_free(&limit);
  return found < 0 ? nullptr : std::move(input);
}

Codec openDecoder(const AVStream& stream) {
  const AVCodec* const codec = avcodec_find_decoder(stream.codecpar->codec_id);
  Codec decoder(codec ? avcodec_alloc_context3(codec) : nullptr);
  if (!decoder || avcodec_parameters_to_context(decoder.get(), stream.codecpar) < 0) return nullptr;
  decoder->max_pixels = kMaxPixels;
  return avcodec_open2(decoder.get(), codec, nullptr) < 0 ? nullptr : std::move(decoder);
}

QImage toImage(const AVFrame& frame) {
  const auto format = static_cast<AVPixelFormat>(frame.format);
  const AVPixFmtDescriptor* const pixel = av_pix_fmt_desc_get(format);
  // A sensor's own values need the camera's colours.
  if (!pixel || pixel->flags & AV_PIX_FMT_FLAG_BAYER) return {};
  const std::unique_ptr<SwsContext, decltype(&sws_freeContext)> converter(
      sws_getContext(frame.width, frame.height, format, frame.width, frame.height, AV_PIX_FMT_BGRA,
                     SWS_BILINEAR, nullptr, nullptr, nullptr),
      sws_freeContext);
  // The converter writes whole vectors, past the end of a row: give it a frame of its own making.
  const Frame converted(av_frame_alloc());
  if (!converter || sws_scale_frame(converter.get(), converted.get(), &frame) < 0) return {};
  return QImage(converted->data[0], frame.width, frame.height, converted->linesize[0],
                pixel->flags & AV_PIX_FMT_FLAG_ALPHA ? QImage::Format_ARGB32 : QImage::Format_RGB32)
      .copy();
}

const AVStream* streamOf(AVFormatContext& input, AVMediaType type) {
  const int index = av_find_best_stream(&input, type, -1, -1, nullptr, 0);
  return index < 0 ? nullptr : input.streams[index];
}

const AVStream* videoStream(AVFormatContext& input) {
  const AVStream* const stream = streamOf(input, AVMEDIA_TYPE_VIDEO);
  return stream && stream->disposition & AV_DISPOSITION_ATTACHED_PIC ? nullptr : stream;
}

int rotationOf(const AVStream& stream) {
  const auto* const matrix = reinterpret_cast<const int32_t*>(
      av_stream_get_side_data(&stream, AV_PKT_DATA_DISPLAYMATRIX, nullptr));
  const double degrees = matrix ? -av_display_rotation_get(matrix) : 0;
  return std::isfinite(degrees) ? static_cast<int>(std::lround(degrees / 90) + 4) % 4 * 90 : 0;
}

}  // namespace platform::media::ffmpeg
