#include "sdk/transfer/download/DownloadSDK.h"

#include "base/Process.h"
#include "sdk/transfer/download/DownloadErrors.h"
#include "sdk/transfer/download/DownloadLog.h"
#include "sdk/transfer/download/TZDownloadStrategyManager.h"

using platform::Error;
using platform::logError;
using platform::logInfo;
using platform::Queue;

namespace {

constexpr int kMostAtOnce = 8;
constexpr unsigned kMostRetries = 2;
/// Pieces that may wait for the callers' queue.
constexpr int64_t kMostWaiting = 8 << 20;

const Error kCancelled{platform::kHttpErrorDomain, platform::httpCancelled, {}, {}};

/// Without what opens the file for anybody who reads the log.
QString masked(const QString& url) {
  return url.section('?', 0, 0).section('/', 0, 3);
}

QString withReason(const Error& error) {
  return QStringLiteral("%1 %2 %3")
      .arg(error.domain)
      .arg(error.code)
      .arg(error.details.value(QStringLiteral("reason")).toString());
}

}  // namespace

/// One download in flight with all who wait for it. Belongs to the serial queue.
struct DownloadSDK::Download {
  Request request;
  QString name;  // in the table
  QString path;  // of the partial file
  QList<Completion> completions;
  QList<Progress> progresses;
  int64_t beginMs = 0;
  /// None while another engine writes to the same file.
  std::shared_ptr<DownloadRequestOperation> operation;
  bool isCancelled = false;
  std::atomic<int64_t> waitingBytes = 0;

  TZDownloadStrategyResultPtr strategy() const {
    return operation ? operation->attempt().strategy : nullptr;
  }
};

const std::shared_ptr<DownloadSDK>& DownloadSDK::sharedInstance() {
  return base::shared<DownloadSDK>();
}

DownloadSDK::DownloadSDK()
    : serialQueue_(QStringLiteral("com.marvane.download.serial.queue")),
      callersQueue_(Queue::main()) {}

DownloadSDK::DownloadSDK(const Queue& queue) : serialQueue_(queue), callersQueue_(queue) {}

void DownloadSDK::requestWithURL(const QString& url, const QString& key,
                                 DownloadHeaderProvider header, Progress progress,
                                 Completion completion) {
  requestWithURL({.url = url,
                  .key = key,
                  .header = std::move(header),
                  .operation = std::make_shared<CacheResponseOperation>(),
                  .completion = std::move(completion),
                  .progress = std::move(progress)});
}

void DownloadSDK::requestWithURL(Request request) {
  if (!request.url.startsWith(QLatin1String("http"))) {
    const QString reason = QStringLiteral("非法URL:") + request.url;
    logError(kDownloadLog, reason);
    if (!request.completion) return;
    return callersQueue_.async([request, reason] {
      request.completion({}, request.url, downloadError(kDownloadBadUrl, reason),
                         QStringLiteral("invalid IP"));
    });
  }
  serialQueue_.runHereOrAsync([self = shared_from_this(), request = std::move(request)]() mutable {
    QList<Completion> completions;
    QList<Progress> progresses;
    if (request.completion) completions << std::exchange(request.completion, nullptr);
    if (request.progress) progresses << std::exchange(request.progress, nullptr);
    self->start(std::move(request), completions, progresses);
  });
}

/// On the serial queue. Joins a running download of the same key.
void DownloadSDK::start(Request request, QList<Completion> completions,
                        QList<Progress> progresses) {
  const QString name = request.key.isNull() ? "\n" + request.url : request.key;
  if (const auto running = requestDict_.value(name)) {
    running->completions << completions;
    running->progresses << progresses;
    if (running->operation && !progresses.isEmpty()) running->operation->tellProgress();
    return;
  }
  const auto download = std::make_shared<Download>();
  download->name = name;
  download->path = request.key.isNull() ? DownloadCache::sharedInstance().tempFile(request.url)
                                        : DownloadKeyCache::sharedInstance().tempFile(request.key);
  download->completions = std::move(completions);
  download->progresses = std::move(progresses);
  download->beginMs = base::clock().monotonicMs();
  requestDict_[name] = download;
  if (requestDict_.size() > kMostAtOnce) {
    logInfo(
        kDownloadLog,
        QStringLiteral("同时下载任务已经超出了最大并发队列! count:%1").arg(requestDict_.size()));
    logInfo(kDownloadLog,
            QStringLiteral("当前等待URL:%1 key:%2 retryTime:%3")
                .arg(masked(request.url), request.key, QString::number(request.retryTimes)));
  }
  download->request = std::move(request);
  const auto turn = [self = shared_from_this(), download](const auto& finished) {
    self->serialQueue_.async([=] { self->begin(download, finished); });
  };
  if (PartialFiles::shared()->enter(download->path, download.get(), turn)) begin(download, {});
}

/// On the serial queue, when nobody else writes to the file any more.
void DownloadSDK::begin(const DownloadPtr& download,
                        const std::shared_ptr<const PartialFiles::Finished>& finished) {
  const Request& request = download->request;
  const bool isThere = finished && request.operation && finished->operation &&
                       request.operation->isLike(*finished->operation);
  if (isThere || download->isCancelled) {
    PartialFiles::shared()->leave(download->path, finished);
    if (!download->isCancelled) tellEnd(download, finished->result);
    return;
  }
  const auto& addresses = TZDownloadStrategyManager::shareInstance();
  const auto operation =
      std::make_shared<DownloadRequestOperation>(DownloadRequestOperation::Attempt{
          .url = request.url,
          .key = request.key,
          .targetFile = download->path,
          .size = request.size,
          .header = request.header,
          .strategy = request.strategy ? addresses->getStrategyWithPrevResult(request.strategy)
                                       : addresses->getStrategyWithUrl(request.url)});
  if (!download->progresses.isEmpty()) operation->tellProgress();
  download->operation = operation;
  downloadQueue_.push_back(download);
  startWaiting();
}

void DownloadSDK::startWaiting() {
  for (; running_ < kMostAtOnce && !downloadQueue_.empty(); ++running_) {
    const DownloadPtr download = std::move(downloadQueue_.front());
    downloadQueue_.pop_front();
    const auto self = shared_from_this();
    download->operation->start(
        [=](int64_t soFar, int64_t total, const QByteArray& piece) {
          self->tellProgress(download, soFar, total, piece);
        },
        [=](const Error& error) { self->ended(download, error); });
  }
}

void DownloadSDK::tellProgress(const DownloadPtr& download, int64_t soFar, int64_t total,
                               const QByteArray& piece) {
  // The pieces share their bytes; but a queue that stands still must not collect a whole video.
  const bool lags = download->waitingBytes > kMostWaiting;
  const QByteArray told = lags ? QByteArray() : piece;
  download->waitingBytes += told.size();
  serialQueue_.async([=, callers = callersQueue_] {
    for (const Progress& progress : download->progresses) {
      callers.async([=] { progress(download->path, download->request.url, soFar, total, told); });
    }
    callers.async([=] { download->waitingBytes -= told.size(); });
  });
}

void DownloadSDK::ended(const DownloadPtr& download, const Error& error) {
  // Behind the progress that it has told before.
  serialQueue_.async([=, self = shared_from_this()] {
    --self->running_;
    self->startWaiting();
    // Those who cancelled it have heard so already. The next download goes on with the file.
    if (download->isCancelled) return PartialFiles::shared()->leave(download->path);
    error ? self->failed(download, error) : self->succeeded(download);
  });
}

void DownloadSDK::succeeded(const DownloadPtr& download) {
  TZDownloadStrategyManager::shareInstance()->updateValidStrategy(download->strategy());
  const auto& operation = download->request.operation;
  if (!operation) return processed(download, {download->path, {}});
  const auto process = [download] {
    return download->request.operation->processRequest(*download->operation, download->path);
  };
  if (!operation->readsFile(*download->operation)) return processed(download, process());
  Queue::global().async([=, self = shared_from_this()] {
    self->serialQueue_.async([=, result = process()] { self->processed(download, result); });
  });
}

void DownloadSDK::processed(const DownloadPtr& download, const DownloadResult& result) {
  const auto& operation = download->request.operation;
  if (result.error) {
    logError(kDownloadLog, QStringLiteral("URL处理失败 url:%1, error:%2")
                               .arg(masked(download->request.url), withReason(result.error)));
  }
  PartialFiles::shared()->leave(download->path,
                                result.error ? nullptr
                                             : std::make_shared<PartialFiles::Finished>(
                                                   PartialFiles::Finished{result, operation}));
  if (!download->isCancelled) tellEnd(download, result);
}

void DownloadSDK::failed(const DownloadPtr& download, const Error& error) {
  PartialFiles::shared()->leave(download->path);
  const bool isDiskFull = error.domain == kDownloadErrorDomain && error.code == kDownloadNotStored;
  if (isDiskFull) return tellEnd(download, {{}, error});

  Request& request = download->request;
  logError(kDownloadLog,
           QStringLiteral("URL下载失败 url:%1, costTime:%2, error:%3")
               .arg(masked(request.url),
                    QString::number((base::clock().monotonicMs() - download->beginMs) / 1000),
                    withReason(error)));
  TZDownloadStrategyManager::shareInstance()->updateInvalidStrategy(download->strategy());
  if (request.retryTimes >= kMostRetries) {
    logError(kDownloadLog,
             QStringLiteral("URL下载超过最大重试次数,下载结束 url:") + masked(request.url));
    return tellEnd(download, {{}, error});
  }
  logError(kDownloadLog, QStringLiteral("URL下载重试 url:%1 retryTimes:%2")
                             .arg(masked(request.url), QString::number(request.retryTimes)));
  // In the same step, so that a cancel finds the one or the other attempt.
  requestDict_.remove(download->name);
  request.strategy = download->strategy();
  ++request.retryTimes;
  start(std::move(request), std::move(download->completions), std::move(download->progresses));
}

void DownloadSDK::tellEnd(const DownloadPtr& download, const DownloadResult& result) {
  requestDict_.remove(download->name);
  download->progresses.clear();
  const QString ip = download->strategy() ? download->strategy()->ip() : QString();
  for (const Completion& completion : std::exchange(download->completions, {})) {
    callersQueue_.async(
        [=, url = download->request.url] { completion(result.value, url, result.error, ip); });
  }
}

void DownloadSDK::cancelRequestWithKey(const QString& key) {
  if (key.isNull()) return;
  serialQueue_.async([self = shared_from_this(), key] {
    const auto download = self->requestDict_.value(key);
    if (!download || ++download->request.cancels < download->completions.size()) return;
    // Told and forgotten at once: who asks for the key again must not join what is ending.
    download->isCancelled = true;
    self->tellEnd(download, {{}, kCancelled});
    if (!download->operation) {
      PartialFiles::shared()->withdraw(download->path, download.get());
    } else if (std::erase(self->downloadQueue_, download) > 0) {
      PartialFiles::shared()->leave(download->path);
    } else {
      download->operation->cancel();
    }
  });
}
