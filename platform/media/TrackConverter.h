#pragma once

#include "platform/media/Ffmpeg.h"
#include "platform/media/VideoExport.h"

namespace platform::media::ffmpeg {

/// Decodes one stream of a source and encodes it anew as a stream of the output. Every step returns
/// false on an error. For this folder's sources only, and one thread at a time.
class TrackConverter {
 public:
  // Both add their stream to the output. Null when a codec is missing.
  static std::unique_ptr<TrackConverter> forVideo(const AVStream& source, AVFormatContext& output,
                                                  const VideoExport::Settings& settings);
  static std::unique_ptr<TrackConverter> forAudio(const AVStream& source, AVFormatContext& output,
                                                  const VideoExport::Settings& settings);

  TrackConverter(const AVStream& source, AVFormatContext& output)
      : source_(source), output_(output) {}
  virtual ~TrackConverter() = default;

  int sourceIndex() const { return source_.index; }
  bool take(const AVPacket& packet) { return decode(&packet); }
  /// Writes what the codecs have held back.
  bool finish() { return decode(nullptr) && flush() && encode(nullptr); }

 protected:
  virtual bool convert(const AVFrame& decoded) = 0;
  virtual bool flush() { return true; }

  /// Once the encoder has its settings.
  bool open();
  bool encode(const AVFrame* frame);

  const AVStream& source_;
  Codec encoder_;

 private:
  bool decode(const AVPacket* packet);

  AVFormatContext& output_;
  Codec decoder_;
  AVStream* target_ = nullptr;
};

}  // namespace platform::media::ffmpeg
