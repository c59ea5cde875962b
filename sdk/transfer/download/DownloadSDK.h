#pragma once

#include <QHash>
#include <QList>
#include <atomic>
#include <deque>

#include "platform/foundation/queues/Queue.h"
#include "sdk/transfer/download/PartialFiles.h"

/// Fetches files over HTTP, at most eight at a time: over the best address first, three attempts,
/// going on with what an earlier one has left. Callers that ask for the same key share one
/// transfer. Any thread; callers hear on the main queue, or on the one that they have given.
class DownloadSDK : public std::enable_shared_from_this<DownloadSDK> {
 public:
  /// The partial file, the URL, bytes so far, all bytes or -1, and the piece that has just come.
  /// When the main queue lags far behind, pieces come empty; the file has them.
  using Progress = std::function<void(const QString& path, const QString& url, int64_t soFar,
                                      int64_t total, const QByteArray& piece)>;
  /// The path of the file, or what the response operation has made of it; the address that served
  /// it, null for the host's own.
  using Completion = std::function<void(const QVariant& result, const QString& url,
                                        const platform::Error& error, const QString& serverIP)>;

  struct Request {
    QString url;
    /// Names the download and its files. Without one the URL does, and the file is not kept.
    QString key;
    /// Of the file, or 0. When it is known, no other answer replaces the part that is there.
    int64_t size = 0;
    DownloadHeaderProvider header;
    /// The address of the attempt before this one.
    TZDownloadStrategyResultPtr strategy;
    unsigned retryTimes = 0;  // attempts made already
    qsizetype cancels = 0;    // by some of those who wait for it
    std::shared_ptr<DownloadResponseOperation> operation;
    Completion completion;
    Progress progress;
  };

  static const std::shared_ptr<DownloadSDK>& sharedInstance();
  DownloadSDK();
  /// Works on a serial queue of its owner, who also hears there. It is never held up for long.
  explicit DownloadSDK(const platform::Queue& queue);

  /// The finished file ends in the key's place of the general cache.
  void requestWithURL(const QString& url, const QString& key, DownloadHeaderProvider header,
                      Progress progress, Completion completion);
  void requestWithURL(Request request);
  /// For one of those who wait for the download: it ends when all have cancelled.
  void cancelRequestWithKey(const QString& key);

 private:
  struct Download;
  using DownloadPtr = std::shared_ptr<Download>;

  void start(Request request, QList<Completion> completions, QList<Progress> progresses);
  void begin(const DownloadPtr& download,
             const std::shared_ptr<const PartialFiles::Finished>& finished);
  void startWaiting();
  void tellProgress(const DownloadPtr& download, int64_t soFar, int64_t total,
                    const QByteArray& piece);
  void ended(const DownloadPtr& download, const platform::Error& error);
  void succeeded(const DownloadPtr& download);
  void processed(const DownloadPtr& download, const DownloadResult& result);
  void failed(const DownloadPtr& download, const platform::Error& error);
  void tellEnd(const DownloadPtr& download, const DownloadResult& result);

  const platform::Queue serialQueue_;
  const platform::Queue callersQueue_;
  // On the serial queue.
  QHash<QString, DownloadPtr> requestDict_;
  std::deque<DownloadPtr> downloadQueue_;  // those that wait for their start
  int running_ = 0;
};
