#include "app/services/tasks/compress/CompressSession.h"

#include <QStringList>

#include "app/common/LogModules.h"
#include "app/common/settings/CloudUserDefaultsUtils.h"
#include "app/common/settings/ConfigKeys.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/files/Files.h"
#include "platform/media/Videos.h"

using platform::Error;
using platform::media::VideoExport;

namespace {

constexpr double kWideScreen = 16.0F / 9.0F;
// Of the target bit rate: what a source has to exceed, and what a result has to reach.
constexpr double kWorthCompressing = 1.25;
constexpr double kSoundResult = 0.05;
/// Slow motion would lose what it was filmed for.
constexpr double kSlowMotionFrameRate = 100;

Error compressError(VideoCompressError code, const QString& text) {
  return {.domain = kVideoCompressErrorDomain, .code = code, .text = text};
}

}  // namespace

CompressParameters CompressParameters::parse(const QString& text) {
  const QStringList fields = text.split('|');
  if (fields.size() < 3) return {};
  const CompressParameters given{fields[0].toLongLong(), fields[1].toDouble(),
                                 fields[2].toDouble()};
  return given.bitRate > 0 && given.longSide >= 1 && given.shortSide >= 1 ? given
                                                                          : CompressParameters();
}

QString CompressParameters::current() {
  const QString text =
      CloudUserDefaultsUtils::objectForUserKey(kUserDefaultsVideoCompressParam).toString();
  platform::logDebug(kModuleVideoCompress, "Load Video Compress Default Setting:" + text);
  return text;
}

QSize CompressParameters::fit(QSize size) const {
  const double longer = std::max(size.width(), size.height());
  const double shorter = std::min(size.width(), size.height());
  if (size.isEmpty() || (longer <= longSide && shorter <= shortSide)) return size;
  const double scale = longer / shorter > kWideScreen ? longSide / longer : shortSide / shorter;
  return (QSizeF(size) * std::min(scale, 1.0)).toSize();
}

void CompressSession::compress(const CompressParameters& parameters, Progress progress,
                               Completion completion) {
  progress_ = std::move(progress);
  completion_ = std::move(completion);
  bitRate_ = parameters.bitRate;
  const auto track = platform::media::probeVideoTrack(source_);
  const QSize size = track ? parameters.fit(track->displaySize) : QSize();
  if (size.isEmpty() || track->bitsPerSecond < kWorthCompressing * static_cast<double>(bitRate_) ||
      track->framesPerSecond >= kSlowMotionFrameRate) {
    return end({}, {});
  }
  platform::files::remove(output_);
  export_.emplace(source_, output_, VideoExport::Settings{.size = size, .videoBitRate = bitRate_});
  step();
}

void CompressSession::step() {
  if (canceling_) {
    return end({}, compressError(kVideoCompressCancelled, "Video Compress Operation Canceled!"));
  }
  const VideoExport::State state = export_->step();
  if (state == VideoExport::State::failed) {
    return end({}, compressError(kVideoExportFailed, "the export has failed"));
  }
  const int percent = static_cast<int>(export_->progress() * 100);
  if (std::exchange(toldPercent_, percent) != percent) progress_(export_->progress());
  if (state == VideoExport::State::running) {
    return queue_.async([self = shared_from_this()] { self->step(); });
  }
  const auto result = platform::media::probeVideoTrack(output_);
  if (result && result->bitsPerSecond >= kSoundResult * static_cast<double>(bitRate_)) {
    return end(output_, {});
  }
  platform::files::remove(output_);
  end({}, compressError(kVideoCompressBadStream, "Compressed Result Has Bad Video Stream!"));
}

void CompressSession::end(const QString& path, const Error& error) {
  export_.reset();
  progress_ = nullptr;
  std::exchange(completion_, nullptr)(path, error);
}
