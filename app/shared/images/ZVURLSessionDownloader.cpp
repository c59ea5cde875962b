#include "app/shared/images/ZVURLSessionDownloader.h"

#include "base/Clock.h"
#include "base/Process.h"
#include "platform/events/Application.h"
#include "platform/events/LocalNotifications.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/text/Convert.h"
#include "platform/foundation/text/Dates.h"
#include "platform/foundation/text/Url.h"

namespace files = platform::files;
using platform::Queue;

namespace {

bool isPlainName(const QString& name) {
  return !name.isEmpty() && name != "." && name != ".." && !name.contains('/') &&
         !name.contains(QChar(0));
}

/// Null when it would leave the caches folder.
QString folderPath(const QString& directory) {
  const QStringList parts = directory.split('/', Qt::SkipEmptyParts);
  if (!std::ranges::all_of(parts, isPlainName)) return {};
  return (QStringList(platform::cachesFolder()) + parts).join('/');
}

QString filePath(const QString& name, const QString& directory = {}) {
  const QString folder = folderPath(directory);
  return isPlainName(name) && !folder.isNull() ? folder + '/' + name : QString();
}

QString nameOf(const QString& url) {
  return platform::Url(url).lastPathComponent();
}

}  // namespace

/// The callbacks are guarded by the downloader's lock; the rest belongs to its queue.
struct ZVURLSessionDownloader::Download {
  QString url;
  QString path;
  Callbacks callbacks;
  bool isInBackground = false;
  int backgroundTask = platform::BackgroundTasks::kInvalid;
  std::shared_ptr<platform::HttpCall> call;
  QString partPath;
  std::optional<base::File> part;  // none once the answer is refused or a write has failed
  int64_t startMs = 0;
  int64_t written = 0;
  int64_t expected = 0;
};

const std::shared_ptr<ZVURLSessionDownloader>& ZVURLSessionDownloader::sharedManager() {
  return base::shared<ZVURLSessionDownloader>();
}

void ZVURLSessionDownloader::downloadFileWithURL(const QString& url, const QString& fileName,
                                                 const QString& directory, Callbacks callbacks,
                                                 bool backgroundMode) {
  if (!fileDownloadCompletedForUrl(url)) return;
  const QString path = filePath(fileName.isNull() ? nameOf(url) : fileName, directory);
  if (path.isNull() || files::exists(path)) {
    if (callbacks.completion) callbacks.completion(!path.isNull() && files::isFile(path));
    return;
  }
  const auto download = std::make_shared<Download>();
  download->url = url;
  download->path = path;
  download->callbacks = std::move(callbacks);
  download->isInBackground = backgroundMode;
  if (const std::lock_guard lock(mutex_); !downloads_.emplace(url, download).second) return;
  if (backgroundMode) {
    download->backgroundTask = platform::Application::shared()->backgroundTasks().begin([] {});
  }
  queue_.async([self = shared_from_this(), download] { self->start(download); });
}

void ZVURLSessionDownloader::start(const DownloadPtr& download) {
  download->startMs = base::clock().monotonicMs();
  const auto self = shared_from_this();
  platform::HttpEvents events;
  events.response = [download](const platform::HttpResponse& response) {
    if (response.status >= 400) return;
    const std::filesystem::path path = download->path.toStdString();
    files::createFolder(QString::fromStdString(path.parent_path()));
    download->partPath = QString::fromStdString(base::unusedNameBeside(path));
    download->part = files::open(download->partPath, base::FileMode::write);
    download->expected = platform::headerValue(response.headers, "Content-Length").toLongLong();
  };
  events.data = [self, download](const QByteArray& bytes) { self->received(download, bytes); };
  events.end = [self, download](const platform::Error& error) { self->ended(download, error); };
  platform::HttpRequest request;
  request.url = download->url;
  download->call = platform::HttpClient::forFiles().start(request, std::move(events), queue_);
}

void ZVURLSessionDownloader::received(const DownloadPtr& download, const QByteArray& bytes) {
  if (!download->part) return;
  if (!download->part->write(platform::viewOf(bytes))) {
    download->part.reset();
    return download->call->cancel();
  }
  download->written += bytes.size();
  if (download->expected <= 0 || download->written == 0) return;
  const double done =
      static_cast<double>(download->written) / static_cast<double>(download->expected);
  const double elapsed =
      static_cast<double>(base::clock().monotonicMs() - download->startMs) / 1000;
  Queue::main().async([callbacks = callbacksOf(download), done, elapsed] {
    if (callbacks.progress) callbacks.progress(done);
    if (callbacks.remainingTime) callbacks.remainingTime(elapsed / done - elapsed);
  });
}

void ZVURLSessionDownloader::ended(const DownloadPtr& download, const platform::Error& error) {
  const bool isComplete = !error && download->part;
  download->part.reset();
  download->call = nullptr;
  platform::Application::shared()->backgroundTasks().end(download->backgroundTask);
  const bool success = isComplete && files::move(download->partPath, download->path);
  if (!success && !download->partPath.isNull()) files::remove(download->partPath);

  const std::lock_guard lock(mutex_);
  if (!std::erase_if(downloads_, [&](const auto& each) { return each.second == download; })) return;
  if (const auto& completion = download->callbacks.completion) {
    platform::onMain(completion)(success);
  }
  didRemove(*download, success);
}

void ZVURLSessionDownloader::didRemove(const Download& download, bool success) {
  if (!download.isInBackground) return;
  hasFailedInBackground_ |= !success;
  const auto isInBackground = [](const auto& each) { return each.second->isInBackground; };
  if (std::ranges::any_of(downloads_, isInBackground)) return;
  const bool haveAllArrived = !std::exchange(hasFailedInBackground_, false);
  const auto handler = std::exchange(backgroundTransferCompletionHandler_, {});
  if (!handler) return;
  Queue::main().async([handler, haveAllArrived] {
    handler();
    if (!haveAllArrived) return;
    platform::LocalNotifications::shared()->schedule(
        {.fireDate = platform::now(), .alertBody = "All files have been downloaded!"});
  });
}

void ZVURLSessionDownloader::setBackgroundTransferCompletionHandler(std::function<void()> handler) {
  const std::lock_guard lock(mutex_);
  backgroundTransferCompletionHandler_ = std::move(handler);
}

ZVURLSessionDownloader::Callbacks ZVURLSessionDownloader::callbacksOf(
    const DownloadPtr& download) const {
  const std::lock_guard lock(mutex_);
  return download->callbacks;
}

void ZVURLSessionDownloader::cancelDownloadForUrl(const QString& url) {
  std::unique_lock lock(mutex_);
  const auto entry = downloads_.extract(url);
  if (!entry) return;
  const Callbacks callbacks = std::exchange(entry.mapped()->callbacks, {});
  didRemove(*entry.mapped(), false);
  lock.unlock();
  queue_.async([download = entry.mapped()] {
    download->part.reset();
    if (download->call) download->call->cancel();
  });
  if (callbacks.completion) callbacks.completion(false);
}

void ZVURLSessionDownloader::cancelAllDownloads() {
  for (const QString& url : currentDownloads()) cancelDownloadForUrl(url);
}

QStringList ZVURLSessionDownloader::currentDownloads() const {
  const std::lock_guard lock(mutex_);
  QStringList urls;
  for (const auto& [url, download] : downloads_) urls << url;
  return urls;
}

bool ZVURLSessionDownloader::isFileDownloadingForUrl(const QString& url,
                                                     const Callbacks& callbacks) {
  const std::lock_guard lock(mutex_);
  const auto found = downloads_.find(url);
  if (found == downloads_.end()) return false;
  Callbacks& running = found->second->callbacks;
  if (callbacks.progress) running.progress = callbacks.progress;
  if (callbacks.remainingTime) running.remainingTime = callbacks.remainingTime;
  if (callbacks.completion) running.completion = callbacks.completion;
  return true;
}

bool ZVURLSessionDownloader::fileDownloadCompletedForUrl(const QString& url) const {
  const std::lock_guard lock(mutex_);
  return !downloads_.contains(url);
}

bool ZVURLSessionDownloader::fileExistsWithName(const QString& name, const QString& directory) {
  const QString path = filePath(name, directory);
  return !path.isNull() && files::exists(path);
}

bool ZVURLSessionDownloader::fileExistsWithUrl(const QString& url) {
  return fileExistsWithName(nameOf(url));
}

bool ZVURLSessionDownloader::deleteFileWithName(const QString& name) {
  return fileExistsWithName(name) && files::remove(filePath(name));
}

/// A URL from outside may end in the name of one of the app's cache folders.
bool ZVURLSessionDownloader::deleteFileWithUrl(const QString& url) {
  return files::isFile(filePath(nameOf(url))) && deleteFileWithName(nameOf(url));
}

bool ZVURLSessionDownloader::createDirectoryNamed(const QString& name) {
  const QString path = folderPath(name);
  return !path.isNull() && files::createFolder(path);
}
