#pragma once

#include <QByteArray>
#include <QString>
#include <mutex>

/// One section of the download folders: finished files, and partial ones that later attempts go on
/// with. Names a file after its URL, whatever the host. Files leave only when somebody clears them.
/// Any thread.
class DownloadCache {
 public:
  explicit DownloadCache(const QString& subPath) : subPath_(subPath) {}
  virtual ~DownloadCache() = default;

  static DownloadCache& sharedInstance();
  static DownloadCache& sharedInstanceForImage();
  static DownloadCache& sharedInstanceForAudio();

  /// The file name that stands for a URL, or for what a subclass takes instead.
  virtual QString cacheKey(const QString& url) const;

  /// Where the finished and the partial file lie, whether they exist or not; null for null.
  QString cacheFile(const QString& url) const;
  QString tempFile(const QString& url) const;

  bool hasCachedForURL(const QString& url) const;
  /// Null when there is none.
  QByteArray cacheForURL(const QString& url) const;
  QString fileForURL(const QString& url) const;

  // An empty name changes nothing. False also when the disk refuses; the old file then stays.
  bool cacheData(const QByteArray& data, const QString& url);
  /// Moves the file there.
  bool cacheFile(const QString& path, const QString& url);
  bool copyCacheFromURL(const QString& from, const QString& to);
  void clearCacheForURL(const QString& url);
  void clearAllCache();

  int64_t sizeOfCache() const;
  int64_t sizeOfTemp() const;

  /// The section's folders; they exist afterwards.
  QString cachePath() const;
  QString tempPath() const;

 private:
  bool isNamed(const QString& url) const { return !cacheKey(url).isEmpty(); }

  const QString subPath_;
  /// For changes only. Each takes place in one step, so that pictures are read side by side.
  std::mutex mutex_;
};

/// The same folders with files named after the callers' keys.
class DownloadKeyCache final : public DownloadCache {
 public:
  using DownloadCache::DownloadCache;

  static DownloadKeyCache& sharedInstance();
  static DownloadKeyCache& sharedInstanceForImage();
  static DownloadKeyCache& sharedInstanceForAudio();

  /// The key itself, made to stay inside the folder: keys may hold names that others have given.
  QString cacheKey(const QString& key) const override;
};
