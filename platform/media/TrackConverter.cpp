#include "platform/media/TrackConverter.h"

extern "C" {
#include <libavutil/audio_fifo.h>
#include <libavutil/opt.h>
#include <libswresample/swresample.h>
#include <libswscale/swscale.h>
}

namespace platform::media::ffmpeg {
namespace {

using Settings = VideoExport::Settings;

bool needsMoreInput(int result) {
  return result == AVERROR(EAGAIN) || result == AVERROR_EOF;
}

Codec newEncoder(const AVCodec* codec) {
  return Codec(codec ? avcodec_alloc_context3(codec) : nullptr);
}

Frame newPicture(QSize size) {
  Frame frame(av_frame_alloc());
  frame->format = AV_PIX_FMT_YUV420P;
  frame->width = size.width();
  frame->height = size.height();
  return av_frame_get_buffer(frame.get(), 0) < 0 ? nullptr : std::move(frame);
}

/// Clockwise, by 90, 180 or 270 degrees.
Frame rotated(const AVFrame& from, int degrees) {
  const QSize size(from.width, from.height);
  Frame to = newPicture(degrees == 180 ? size : size.transposed());
  for (int plane = 0; to && plane < 3; ++plane) {
    const int halved = plane == 0 ? 0 : 1;
    const ptrdiff_t row = from.linesize[plane];
    const ptrdiff_t right = (from.width >> halved) - 1;
    const ptrdiff_t bottom = ((from.height >> halved) - 1) * row;
    // Where the source has the new top left pixel, and the ways to its two neighbours.
    const auto [corner, across, down] = degrees == 90    ? std::tuple(bottom, -row, 1L)
                                        : degrees == 180 ? std::tuple(bottom + right, -1L, -row)
                                                         : std::tuple(right, row, -1L);
    for (int y = 0; y < to->height >> halved; ++y) {
      uint8_t* const line = to->data[plane] + ptrdiff_t{y} * to->linesize[plane];
      for (int x = 0; x < to->width >> halved; ++x) {
        line[x] = from.data[plane][corner + y * down + x * across];
      }
    }
  }
  return to;
}

class VideoConverter final : public TrackConverter {
 public:
  using TrackConverter::TrackConverter;
  ~VideoConverter() override { sws_freeContext(scaler_); }

  bool setUp(const Settings& settings) {
    encoder_ = newEncoder(avcodec_find_encoder_by_name("libx264"));
    if (!encoder_) return false;
    encoder_->width = (settings.size.width() + 1) & ~1;
    encoder_->height = (settings.size.height() + 1) & ~1;
    encoder_->pix_fmt = AV_PIX_FMT_YUV420P;
    encoder_->bit_rate = settings.videoBitRate;
    encoder_->time_base = source_.time_base;
    encoder_->framerate = source_.avg_frame_rate;
    encoder_->color_primaries = source_.codecpar->color_primaries;
    encoder_->color_trc = source_.codecpar->color_trc;
    encoder_->colorspace = source_.codecpar->color_space;
    av_opt_set(encoder_->priv_data, "preset", "veryfast", 0);
    av_opt_set(encoder_->priv_data, "profile", "high", 0);
    av_opt_set(encoder_->priv_data, "coder", "cabac", 0);
    // The same bytes every time, so that the service recognises a repeated upload.
    av_opt_set(encoder_->priv_data, "x264-params", "cpu-independent=1", 0);
    return open();
  }

 private:
  bool convert(const AVFrame& decoded) override {
    const QSize shown(encoder_->width, encoder_->height);
    Frame frame = scaled(decoded, rotation_ % 180 == 0 ? shown : shown.transposed());
    if (frame && rotation_ != 0) frame = rotated(*frame, rotation_);
    if (!frame) return false;
    // A missing time is the smallest number.
    frame->pts = std::max(decoded.best_effort_timestamp, earliestPts_);
    earliestPts_ = frame->pts + 1;
    return encode(frame.get());
  }

  Frame scaled(const AVFrame& from, QSize size) {
    scaler_ = sws_getCachedContext(
        scaler_, from.width, from.height, static_cast<AVPixelFormat>(from.format), size.width(),
        size.height(), AV_PIX_FMT_YUV420P, SWS_BICUBIC, nullptr, nullptr, nullptr);
    Frame to = newPicture(size);
    return scaler_ && to && sws_scale_frame(scaler_, to.get(), &from) >= 0 ? std::move(to)
                                                                           : nullptr;
  }

  const int rotation_ = rotationOf(source_);
  SwsContext* scaler_ = nullptr;
  int64_t earliestPts_ = 0;
};

class AudioConverter final : public TrackConverter {
 public:
  using TrackConverter::TrackConverter;

  bool setUp(const Settings& settings) {
    encoder_ = newEncoder(avcodec_find_encoder(AV_CODEC_ID_AAC));
    if (!encoder_ || !resampler_ || !samples_) return false;
    av_channel_layout_default(&encoder_->ch_layout, 1);
    encoder_->sample_fmt = kFormat;
    encoder_->sample_rate = settings.audioSampleRate;
    encoder_->bit_rate = settings.audioBitRate;
    encoder_->time_base = {1, settings.audioSampleRate};
    return open();
  }

 private:
  static constexpr AVSampleFormat kFormat = AV_SAMPLE_FMT_FLTP;

  bool convert(const AVFrame& decoded) override {
    if (!swr_is_initialized(resampler_.get()) && decoded.best_effort_timestamp > 0) {
      nextPts_ =
          av_rescale_q(decoded.best_effort_timestamp, source_.time_base, encoder_->time_base);
    }
    const Frame named(av_frame_clone(&decoded));
    if (!named) return false;
    // The resampler takes a layout without names for one that changes with each frame.
    if (named->ch_layout.order == AV_CHANNEL_ORDER_UNSPEC) {
      av_channel_layout_default(&named->ch_layout, decoded.ch_layout.nb_channels);
    }
    return resample(named.get()) && encodeWhileThereAre(encoder_->frame_size);
  }

  bool flush() override {
    return !swr_is_initialized(resampler_.get()) || (resample(nullptr) && encodeWhileThereAre(1));
  }

  Frame newSound() const {
    Frame frame(av_frame_alloc());
    frame->format = kFormat;
    frame->sample_rate = encoder_->sample_rate;
    av_channel_layout_default(&frame->ch_layout, 1);
    return frame;
  }

  bool resample(const AVFrame* decoded) {
    const Frame mono = newSound();
    return swr_convert_frame(resampler_.get(), mono.get(), decoded) >= 0 &&
           av_audio_fifo_write(samples_.get(), reinterpret_cast<void**>(mono->data),
                               mono->nb_samples) >= 0;
  }

  /// The encoder takes frames of one size, but for the last.
  bool encodeWhileThereAre(int samples) {
    while (av_audio_fifo_size(samples_.get()) >= samples) {
      const Frame frame = newSound();
      frame->nb_samples = std::min(av_audio_fifo_size(samples_.get()), encoder_->frame_size);
      if (av_frame_get_buffer(frame.get(), 0) < 0) return false;
      av_audio_fifo_read(samples_.get(), reinterpret_cast<void**>(frame->data), frame->nb_samples);
      frame->pts = std::exchange(nextPts_, nextPts_ + frame->nb_samples);
      if (!encode(frame.get())) return false;
    }
    return true;
  }

  const std::unique_ptr<SwrContext, Free<swr_free>> resampler_{swr_alloc()};
  const std::unique_ptr<AVAudioFifo, decltype(&av_audio_fifo_free)> samples_{
      av_audio_fifo_alloc(kFormat, 1, 1), av_audio_fifo_free};
  int64_t nextPts_ = 0;
};

template <class Converter>
std::unique_ptr<TrackConverter> make(const AVStream& source, AVFormatContext& output,
                                     const Settings& settings) {
  auto converter = std::make_unique<Converter>(source, output);
  return converter->setUp(settings) ? std::move(converter) : nullptr;
}

}  // namespace

std::unique_ptr<TrackConverter> TrackConverter::forVideo(const AVStream& source,
                                                         AVFormatContext& output,
                                                         const Settings& settings) {
  return make<VideoConverter>(source, output, settings);
}

std::unique_ptr<TrackConverter> TrackConverter::forAudio(const AVStream& source,
                                                         AVFormatContext& output,
                                                         const Settings& settings) {
  return make<AudioConverter>(source, output, settings);
}

bool TrackConverter::open() {
  decoder_ = openDecoder(source_);
  target_ = avformat_new_stream(&output_, nullptr);
  encoder_->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
  if (!decoder_ || !target_ || avcodec_open2(encoder_.get(), nullptr, nullptr) < 0) return false;
  decoder_->pkt_timebase = source_.time_base;
  target_->time_base = encoder_->time_base;
  return avcodec_parameters_from_context(target_->codecpar, encoder_.get()) >= 0;
}

bool TrackConverter::decode(const AVPacket* packet) {
  const Frame frame(av_frame_alloc());
  int result = avcodec_send_packet(decoder_.get(), packet);
  if (result < 0) return false;
  while ((result = avcodec_receive_frame(decoder_.get(), frame.get())) == 0) {
    if (!convert(*frame)) return false;
  }
  return needsMoreInput(result);
}

bool TrackConverter::encode(const AVFrame* frame) {
  const Packet packet(av_packet_alloc());
  int result = avcodec_send_frame(encoder_.get(), frame);
  if (result < 0) return false;
  while ((result = avcodec_receive_packet(encoder_.get(), packet.get())) == 0) {
    packet->stream_index = target_->index;
    av_packet_rescale_ts(packet.get(), encoder_->time_base, target_->time_base);
    if (av_interleaved_write_frame(&output_, packet.get()) < 0) return false;
  }
  return needsMoreInput(result);
}

}  // namespace platform::media::ffmpeg
