#include "samples/Video.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
}

#include <cmath>
#include <filesystem>
#include <numbers>

#include "base/Files.h"
#include "base/RandomSource.h"

namespace samples {
namespace {

constexpr int kWidth = 640;
constexpr int kHeight = 360;
constexpr int kRate = 25;

void paint(AVFrame& frame, double time) {
  const double sunX = kWidth * (0.2 + 0.6 * time);
  const double sunY = kHeight * (0.75 - 0.5 * std::sin(time * std::numbers::pi));
  for (int y = 0; y < kHeight; ++y) {
    for (int x = 0; x < kWidth; ++x) {
      const bool sea = y > kHeight * 2 / 3;
      const bool sun = !sea && std::hypot(x - sunX, y - sunY) < 30;
      const double wave = sea ? 12 * std::sin(y * 0.7 + x * 0.03 + time * 60) : 0;
      frame.data[0][y * frame.linesize[0] + x] = static_cast<uint8_t>(sun   ? 235
                                                                      : sea ? 70 + wave
                                                                            : 190 - y / 3);
    }
  }
  for (int y = 0; y < kHeight / 2; ++y) {
    for (int x = 0; x < kWidth / 2; ++x) {
      frame.data[1][y * frame.linesize[1] + x] = static_cast<uint8_t>(y > kHeight / 3 ? 150 : 140);
      frame.data[2][y * frame.linesize[2] + x] = static_cast<uint8_t>(y > kHeight / 3 ? 105 : 135);
    }
  }
}

/// What browsers play, where this machine has the encoder; null when it has none at all.
AVCodecContext* openEncoder() {
  for (const AVCodecID kind : {AV_CODEC_ID_H264, AV_CODEC_ID_MPEG4}) {
    const AVCodec* const codec = avcodec_find_encoder(kind);
    if (!codec) continue;
    AVCodecContext* encoder = avcodec_alloc_context3(codec);
    encoder->width = kWidth;
    encoder->height = kHeight;
    encoder->time_base = {1, kRate};
    encoder->pix_fmt = AV_PIX_FMT_YUV420P;
    encoder->bit_rate = 900'000;
    encoder->log_level_offset = AV_LOG_DEBUG;  // else it tells of each video
    encoder->flags |= AV_CODEC_FLAG_GLOBAL_HEADER | AV_CODEC_FLAG_BITEXACT;
    if (avcodec_open2(encoder, codec, nullptr) >= 0) return encoder;
    avcodec_free_context(&encoder);
  }
  return nullptr;
}

/// Everything that one video needs, freed in the right order.
class VideoWriter {
 public:
  explicit VideoWriter(const std::string& path) {
    avformat_alloc_output_context2(&file_, nullptr, "mp4", path.c_str());
    if (!file_ || !encoder_) return;
    file_->flags |= AVFMT_FLAG_BITEXACT;
    stream_ = avformat_new_stream(file_, nullptr);
    avcodec_parameters_from_context(stream_->codecpar, encoder_);
    stream_->time_base = encoder_->time_base;
    frame_ = av_frame_alloc();
    frame_->format = encoder_->pix_fmt;
    frame_->width = kWidth;
    frame_->height = kHeight;
    packet_ = av_packet_alloc();
    isReady_ = av_frame_get_buffer(frame_, 0) >= 0 &&
               avio_open(&file_->pb, path.c_str(), AVIO_FLAG_WRITE) >= 0 &&
               avformat_write_header(file_, nullptr) >= 0;
  }
  ~VideoWriter() {
    av_packet_free(&packet_);
    av_frame_free(&frame_);
    avcodec_free_context(&encoder_);
    if (file_) avio_closep(&file_->pb);
    avformat_free_context(file_);
  }
  VideoWriter(const VideoWriter&) = delete;
  VideoWriter& operator=(const VideoWriter&) = delete;

  bool write(int seconds) {
    if (!isReady_) return false;
    for (int number = 0; number < seconds * kRate; ++number) {
      if (av_frame_make_writable(frame_) < 0) return false;
      paint(*frame_, static_cast<double>(number) / (seconds * kRate));
      frame_->pts = number;
      if (!encode(frame_)) return false;
    }
    return encode(nullptr) && av_write_trailer(file_) >= 0;
  }

 private:
  bool encode(const AVFrame* frame) {
    if (avcodec_send_frame(encoder_, frame) < 0) return false;
    while (avcodec_receive_packet(encoder_, packet_) >= 0) {
      packet_->duration = 1;
      av_packet_rescale_ts(packet_, encoder_->time_base, stream_->time_base);
      if (av_interleaved_write_frame(file_, packet_) < 0) return false;
    }
    return true;
  }

  AVFormatContext* file_ = nullptr;
  AVCodecContext* encoder_ = openEncoder();
  AVStream* stream_ = nullptr;
  AVFrame* frame_ = nullptr;
  AVPacket* packet_ = nullptr;
  bool isReady_ = false;
};

}  // namespace

std::string video(int seconds) {
  const auto path =
      std::filesystem::temp_directory_path() / ("video-" + base::random().uuid() + ".mp4");
  const bool isWritten = VideoWriter(path.string()).write(seconds);
  const std::string bytes = isWritten ? base::readFile(path).value_or("") : "";
  std::error_code ignored;
  std::filesystem::remove(path, ignored);
  return bytes;
}

}  // namespace samples
