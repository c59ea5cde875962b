#pragma once

#include <QMap>
#include <atomic>
#include <functional>
#include <optional>

#include "base/Digest.h"
#include "base/Files.h"
#include "platform/net/HttpClient.h"
#include "sdk/transfer/download/TZDownloadStrategyResult.h"

/// Headers that a caller adds. Asked once for each attempt, right before it.
using DownloadHeaderProvider = std::function<QMap<QString, QString>()>;

/// One attempt to fetch a URL into its partial file. Goes on where the server's response says, and
/// leaves the file such that a later attempt can go on with it. Lives on the serial queue that
/// starts it; the file is written where the answer arrives.
class DownloadRequestOperation final
    : public platform::HttpSink,
      public std::enable_shared_from_this<DownloadRequestOperation> {
 public:
  struct Attempt {
    QString url;
    QString key;
    QString targetFile;
    /// Of the resource; 0 when the caller does not know it.
    int64_t size = 0;
    DownloadHeaderProvider header;
    TZDownloadStrategyResultPtr strategy;
    /// For callers whose headers name no range: asks for what is missing from the target file.
    bool asksForRest = false;
  };
  /// Bytes of the resource in the file so far, its size or -1, and the piece that has just come.
  /// Any thread, one piece at a time.
  using Progress = std::function<void(int64_t soFar, int64_t total, const QByteArray& piece)>;
  using End = std::function<void(const platform::Error& error)>;

  explicit DownloadRequestOperation(Attempt attempt) : attempt_(std::move(attempt)) {}

  /// `end` is called once; without an error the file is whole.
  void start(Progress progress, End end);
  /// Progress costs time and memory, so it is told from when somebody wants it.
  void tellProgress() { tellsProgress_ = true; }
  /// Ends it with platform::httpCancelled.
  void cancel();

  const Attempt& attempt() const { return attempt_; }
  const QString& key() const { return attempt_.key; }
  // To be asked after the end.
  /// The SHA-1 of the file; empty when a part of it was there before.
  const QByteArray& sha1() const { return sha1_; }
  int64_t fileSize() const { return offset_; }

 private:
  bool begin(const platform::HttpResponse& response) override;
  bool take(const char* bytes, size_t size) override;

  platform::HttpRequest makeRequest();
  platform::Error judge(const platform::HttpResponse& response);
  bool isPage(const platform::HttpResponse& response) const;
  platform::Error refusalOf(const platform::HttpResponse& response);
  platform::Error openTarget(int64_t offset);
  void flushProgress();
  void finish(const platform::Error& error);

  const Attempt attempt_;
  Progress progress_;
  End end_;
  std::atomic<bool> tellsProgress_ = false;

  // Touched by the request's thread, and when that is done by its end.
  std::optional<base::File> target_;
  int64_t offset_ = 0;
  int64_t total_ = -1;
  platform::Error failure_;
  bool isWholeAlready_ = false;
  std::optional<base::Sha1> digest_;
  QByteArray sha1_;
  QByteArray piece_;  // not told yet
  int64_t lastProgressMs_ = 0;

  std::shared_ptr<platform::HttpCall> call_;
};
