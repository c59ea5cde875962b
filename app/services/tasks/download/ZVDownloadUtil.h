#pragma once

#include <QHash>
#include <QMap>
#include <deque>

#include "platform/foundation/Error.h"
#include "platform/foundation/queues/Queue.h"
#include "sdk/cloud/model/ModelTypes.h"

class DownloadSDK;

/// Fetches cloud files into the general cache: asks for the link, then goes on with what an earlier
/// attempt has left. Requests for the same file share one transfer. Any thread; callbacks come on
/// downloadQueue(), but at once when there is nothing to fetch.
class ZVDownloadUtil : public std::enable_shared_from_this<ZVDownloadUtil> {
 public:
  using Progress = std::function<void(uint64_t offset, uint64_t total)>;
  using Completion = std::function<void(const QString& path, const platform::Error& error)>;
  using CheckBlock = std::function<void(const ZelvarFilePtr& file, const platform::Error& error)>;

  static constexpr size_t kLinksAhead = 3;
  /// In the domain "download".
  static constexpr int kNoFreeSpace = 90000001;

  static const std::shared_ptr<ZVDownloadUtil>& sharedInstance();
  ZVDownloadUtil();

  /// Cancelled while the link is fetched, the completion is not called; later it gets -999.
  static void downloadFile(const ZelvarFilePtr& file, int64_t downloadType, Progress progress,
                           Completion completion);
  /// Asks for the link of a file whose turn comes soon, so that its download need not wait for it.
  /// Keeps as many as kLinksAhead, for a moment.
  static void prepareLink(const ZelvarFilePtr& file, int64_t downloadType);
  /// Writes link and cookie into the file, which the block gets also with an error.
  static void checkDownloadFile(const ZelvarFilePtr& file, int64_t type, CheckBlock block);
  static QMap<QString, QString> downloadRequestHeaders(const ZelvarFile& file);
  static int64_t tempFileSize(const ZelvarFile& file);
  /// What is left after an earlier attempt: only this much needs room on the disk.
  static uint64_t missingSize(const ZelvarFile& file);

  // These wait for the queue. The app does not use the first two yet.
  static bool isDownloading(const ZelvarFile& file);
  static ZelvarFileList downloadList();
  static void cancel(const ZelvarFile& file);
  static void cancelAllFiles();

  static const platform::Queue& downloadQueue() { return sharedInstance()->queue_; }

 private:
  struct Request;
  using RequestPtr = std::shared_ptr<Request>;
  struct Link;
  using LinkPtr = std::shared_ptr<Link>;

  /// False once the request is cancelled, also when a new one for its file has come since.
  bool isValid(const RequestPtr& request) const;
  LinkPtr takeLink(const ZelvarFilePtr& file);
  void fetchLink(const RequestPtr& request, int64_t downloadType);
  void linkArrived(const RequestPtr& request, const platform::Error& error);
  void transfer(const RequestPtr& request);
  void transferEnded(const RequestPtr& request, const QString& path, const platform::Error& error);
  void askForVersion(const RequestPtr& request, const platform::Error& error);
  void watchProgress(const RequestPtr& request);
  void complete(const RequestPtr& request, const QString& path, const platform::Error& error);
  void stop(const QString& fid);

  const platform::Queue queue_{"com.zelvar.downloadManager_downloadUtil"};
  /// An engine of its own, so that tasks and thumbnails don't wait for each other. It works on our
  /// queue: each thread that a small file passes through costs more time than its bytes.
  const std::shared_ptr<DownloadSDK> downloadUtilInstance_;
  // On the queue.
  QHash<QString, RequestPtr> downloadFiles_;  // by file id
  std::deque<LinkPtr> nextLinks_;             // the oldest first
};
