#pragma once

#include <atomic>

#include "platform/foundation/Error.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/media/VideoExport.h"

inline const QString kVideoCompressErrorDomain = QStringLiteral("com.marvane.zelvar.videocompress");
enum VideoCompressError {
  kVideoExportFailed = -1,
  kVideoCompressBadStream = -99998,
  kVideoCompressCancelled = -99999,
  /// The app has a text for it: the phone's disk is full.
  kVideoCompressNoSpace = 90000001,
};

/// What the service asks of compressed videos.
struct CompressParameters {
  int64_t bitRate = 2'000'000;
  double longSide = 960;
  double shortSide = 540;

  /// "bit rate|long side|short side"; anything but three positive numbers gives the defaults.
  static CompressParameters parse(const QString& text);
  /// The signed-in user's, as text.
  static QString current();
  /// Keeps the proportions and never enlarges.
  QSize fit(QSize displaySize) const;
};

/// One compression of one video: decides whether it is worth doing, exports, and checks the result.
/// Lives on the given queue, which it leaves to others between steps; cancel() from any thread.
class CompressSession : public std::enable_shared_from_this<CompressSession> {
 public:
  using Progress = std::function<void(double progress)>;
  /// Neither a path nor an error: it was not worth doing. Without a path no file is left.
  using Completion = std::function<void(const QString& path, const platform::Error& error)>;

  CompressSession(QString source, QString output, platform::Queue queue)
      : source_(std::move(source)), output_(std::move(output)), queue_(std::move(queue)) {}

  void compress(const CompressParameters& parameters, Progress progress, Completion completion);
  void cancel() { canceling_ = true; }

 private:
  void step();
  void end(const QString& path, const platform::Error& error);

  const QString source_;
  const QString output_;
  const platform::Queue queue_;
  std::atomic<bool> canceling_ = false;
  int64_t bitRate_ = 0;
  int toldPercent_ = 0;
  Progress progress_;
  Completion completion_;
  std::optional<platform::media::VideoExport> export_;
};
