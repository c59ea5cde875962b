#pragma once

#include <QStringList>
#include <functional>
#include <map>
#include <memory>
#include <mutex>

#include "platform/net/HttpClient.h"

/// Downloads whole files into the caches folder, one download for each URL. A directory is a folder
/// below that one. Names that would lead elsewhere are refused. Any thread; progress and the end of
/// a transfer are told on the main thread.
/// The app does not use it yet.
class ZVURLSessionDownloader : public std::enable_shared_from_this<ZVURLSessionDownloader> {
 public:
  /// Each may be empty.
  struct Callbacks {
    std::function<void(double fraction)> progress = {};
    std::function<void(double seconds)> remainingTime = {};
    std::function<void(bool success)> completion = {};
  };

  static const std::shared_ptr<ZVURLSessionDownloader>& sharedManager();

  /// A null name is the URL's last component. A URL that is already running is ignored; a file that
  /// exists and a refused name complete at once. In background mode it asks for time to go on after
  /// the app has left the front.
  void downloadFileWithURL(const QString& url, const QString& fileName, const QString& directory,
                           Callbacks callbacks, bool backgroundMode = false);
  /// Runs once on the main thread, when no download in background mode is left; the phone then
  /// tells the person, too, unless one of them has failed.
  void setBackgroundTransferCompletionHandler(std::function<void()> handler);
  /// The completion gets false, on this thread.
  void cancelDownloadForUrl(const QString& url);
  void cancelAllDownloads();

  QStringList currentDownloads() const;
  /// The callbacks that are given replace those of the running download.
  bool isFileDownloadingForUrl(const QString& url, const Callbacks& callbacks);
  bool fileDownloadCompletedForUrl(const QString& url) const;

  static bool fileExistsWithName(const QString& name, const QString& directory = {});
  static bool fileExistsWithUrl(const QString& url);
  static bool deleteFileWithName(const QString& name);
  static bool deleteFileWithUrl(const QString& url);
  static bool createDirectoryNamed(const QString& name);

 private:
  struct Download;
  using DownloadPtr = std::shared_ptr<Download>;

  void start(const DownloadPtr& download);
  void received(const DownloadPtr& download, const QByteArray& bytes);
  void ended(const DownloadPtr& download, const platform::Error& error);
  /// Empty once the download is cancelled.
  Callbacks callbacksOf(const DownloadPtr& download) const;
  /// The lock is held, and the download no longer in the list.
  void didRemove(const Download& download, bool success);

  const platform::Queue queue_{"file downloads"};
  mutable std::mutex mutex_;
  std::map<QString, DownloadPtr> downloads_;
  std::function<void()> backgroundTransferCompletionHandler_;
  bool hasFailedInBackground_ = false;
};
