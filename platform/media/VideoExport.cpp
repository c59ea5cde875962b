#include "platform/media/VideoExport.h"

#include <QFile>
#include <vector>

#include "platform/media/TrackConverter.h"

namespace platform::media {
namespace {

constexpr int kPacketsPerStep = 8;

struct CloseOutput {
  void operator()(AVFormatContext* output) const {
    avio_closep(&output->pb);
    avformat_free_context(output);
  }
};

}  // namespace

/// The two open files and the converters between them.
class VideoExport::Pipeline {
 public:
  bool open(const QString& source, const QString& output, const Settings& settings) {
    input_ = ffmpeg::openInput(source);
    const AVStream* const video = input_ ? ffmpeg::videoStream(*input_) : nullptr;
    const QByteArray url = "file:" + QFile::encodeName(output);
    AVFormatContext* made = nullptr;
    if (!video || avformat_alloc_output_context2(&made, nullptr, "mov", url) < 0) return false;
    output_.reset(made);
    tracks_.push_back(ffmpeg::TrackConverter::forVideo(*video, *output_, settings));
    const int audio = av_find_best_stream(input_.get(), AVMEDIA_TYPE_AUDIO, -1, -1, nullptr, 0);
    if (audio >= 0) {
      tracks_.push_back(
          ffmpeg::TrackConverter::forAudio(*input_->streams[audio], *output_, settings));
    }
    return std::ranges::all_of(tracks_, [](const auto& track) { return track != nullptr; }) &&
           writeHeader(url);
  }

  State convertPacket() {
    const ffmpeg::Packet packet(av_packet_alloc());
    const int result = av_read_frame(input_.get(), packet.get());
    if (result == AVERROR_EOF) return finish() ? State::finished : State::failed;
    if (result < 0 || packet->flags & AV_PKT_FLAG_CORRUPT) return State::failed;
    for (const auto& track : tracks_) {
      if (track->sourceIndex() == packet->stream_index && !track->take(*packet)) {
        return State::failed;
      }
    }
    if (packet->dts != AV_NOPTS_VALUE) {
      const AVRational base = input_->streams[packet->stream_index]->time_base;
      position_ = std::max(position_, av_rescale_q(packet->dts, base, {1, AV_TIME_BASE}));
    }
    return State::running;
  }

  double progress() const {
    if (input_->duration <= 0) return 0;
    const int64_t done = position_ - std::max<int64_t>(input_->start_time, 0);
    return std::clamp(static_cast<double>(done) / static_cast<double>(input_->duration), 0.0, 1.0);
  }

 private:
  bool writeHeader(const QByteArray& url) {
    // When and where it was taken.
    av_dict_copy(&output_->metadata, input_->metadata, 0);
    if (avio_open(&output_->pb, url, AVIO_FLAG_WRITE) < 0) return false;
    AVDictionary* options = nullptr;
    av_dict_set(&options, "movflags", "faststart", 0);
    const int result = avformat_write_header(output_.get(), &options);
    av_dict_free(&options);
    return result >= 0;
  }

  bool finish() {
    return std::ranges::all_of(tracks_, &ffmpeg::TrackConverter::finish) &&
           av_write_trailer(output_.get()) >= 0 && avio_closep(&output_->pb) >= 0;
  }

  ffmpeg::Input input_;
  std::unique_ptr<AVFormatContext, CloseOutput> output_;
  std::vector<std::unique_ptr<ffmpeg::TrackConverter>> tracks_;
  int64_t position_ = 0;  // microseconds
};

VideoExport::VideoExport(const QString& source, const QString& output, const Settings& settings)
    : output_(output), pipeline_(std::make_unique<Pipeline>()) {
  if (!pipeline_->open(source, output, settings)) state_ = State::failed;
}

VideoExport::~VideoExport() {
  pipeline_.reset();
  if (state_ != State::finished) QFile::remove(output_);
}

VideoExport::State VideoExport::step() {
  for (int i = 0; i < kPacketsPerStep && state_ == State::running; ++i) {
    state_ = pipeline_->convertPacket();
    progress_ = state_ == State::finished ? 1 : pipeline_->progress();
  }
  return state_;
}

}  // namespace platform::media
