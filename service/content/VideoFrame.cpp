#include "service/content/VideoFrame.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/display.h>
#include <libswscale/swscale.h>
}

#include <QTransform>
#include <memory>

namespace service {
namespace {

/// Some of the library's functions free what a pointer to the pointer leads to.
template <auto free>
struct Free {
  template <class T>
  void operator()(T* object) const {
    free(&object);
  }
};

using File = std::unique_ptr<AVFormatContext, Free<avformat_close_input>>;
using Decoder = std::unique_ptr<AVCodecContext, Free<avcodec_free_context>>;
using Packet = std::unique_ptr<AVPacket, Free<av_packet_free>>;
using Frame = std::unique_ptr<AVFrame, Free<av_frame_free>>;

/// Guards against files that hold packets without end and never a picture.
constexpr int kMostPackets = 2000;

File openFilm(const std::filesystem::path& path) {
  AVFormatContext* file = nullptr;
  if (avformat_open_input(&file, path.c_str(), nullptr, nullptr) < 0) return nullptr;
  File film(file);
  if (avformat_find_stream_info(file, nullptr) < 0) return nullptr;
  return film;
}

Frame firstFrame(AVFormatContext* film, AVCodecContext* decoder, int stream) {
  const Packet packet(av_packet_alloc());
  Frame frame(av_frame_alloc());
  for (int i = 0; i < kMostPackets && av_read_frame(film, packet.get()) >= 0; ++i) {
    if (packet->stream_index == stream) avcodec_send_packet(decoder, packet.get());
    av_packet_unref(packet.get());
    if (avcodec_receive_frame(decoder, frame.get()) == 0) return frame;
  }
  avcodec_send_packet(decoder, nullptr);  // what the decoder has held back
  return avcodec_receive_frame(decoder, frame.get()) == 0 ? std::move(frame) : nullptr;
}

QImage toImage(const AVFrame& frame) {
  const auto format = static_cast<AVPixelFormat>(frame.format);
  const std::unique_ptr<SwsContext, decltype(&sws_freeContext)> scaler(
      sws_getContext(frame.width, frame.height, format, frame.width, frame.height, AV_PIX_FMT_BGRA,
                     SWS_BILINEAR, nullptr, nullptr, nullptr),
      sws_freeContext);
  QImage image(frame.width, frame.height, QImage::Format_RGB32);
  if (!scaler || image.isNull()) return {};
  uint8_t* const rows[] = {image.bits()};
  const int widths[] = {static_cast<int>(image.bytesPerLine())};
  sws_scale(scaler.get(), frame.data, frame.linesize, 0, frame.height, rows, widths);
  return image;
}

double rotationOf(const AVStream& stream) {
  const auto* const matrix = reinterpret_cast<const int32_t*>(
      av_stream_get_side_data(&stream, AV_PKT_DATA_DISPLAYMATRIX, nullptr));
  return matrix ? -av_display_rotation_get(matrix) : 0;
}

}  // namespace

QImage videoFrame(const std::filesystem::path& path) {
  const File film = openFilm(path);
  if (!film) return {};
  const AVCodec* codec = nullptr;
  const int index = av_find_best_stream(film.get(), AVMEDIA_TYPE_VIDEO, -1, -1, &codec, 0);
  if (index < 0) return {};
  const AVStream& stream = *film->streams[index];
  const Decoder decoder(avcodec_alloc_context3(codec));
  if (avcodec_parameters_to_context(decoder.get(), stream.codecpar) < 0 ||
      avcodec_open2(decoder.get(), codec, nullptr) < 0) {
    return {};
  }
  const Frame frame = firstFrame(film.get(), decoder.get(), index);
  if (!frame) return {};
  return toImage(*frame).transformed(QTransform().rotate(rotationOf(stream)));
}

}  // namespace service
