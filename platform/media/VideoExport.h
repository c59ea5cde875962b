#pragma once

#include <QSize>
#include <QString>
#include <memory>

namespace platform::media {

/// Writes a smaller copy of a video: a QuickTime file with its index in front, H.264 High, AAC
/// mono, upright and without a rotation mark. It works in small steps, so that its caller can
/// report progress and give up; an output that was not finished is deleted with this object. For
/// one thread at a time.
class VideoExport {
 public:
  struct Settings {
    /// As shown. Odd sides are rounded up, since the codec takes none.
    QSize size;
    int64_t videoBitRate = 0;
    int audioSampleRate = 44'100;
    int64_t audioBitRate = 64'000;
  };
  /// Damaged input fails: a copy with a gap must not stand for the original.
  enum class State { running, finished, failed };

  VideoExport(const QString& source, const QString& output, const Settings& settings);
  ~VideoExport();

  /// Converts a few frames.
  State step();
  /// From 0 to 1.
  double progress() const { return progress_; }

 private:
  class Pipeline;

  const QString output_;
  std::unique_ptr<Pipeline> pipeline_;
  State state_ = State::running;
  double progress_ = 0;
};

}  // namespace platform::media
