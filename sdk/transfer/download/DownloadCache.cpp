#include "sdk/transfer/download/DownloadCache.h"

#include <QDir>

#include "base/Digest.h"
#include "base/Process.h"
#include "base/Text.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"

namespace files = platform::files;

namespace {

template <class Cache>
struct Sections {
  Cache all{QStringLiteral("All")};
  Cache image{QStringLiteral("Image")};
  Cache audio{QStringLiteral("Audio")};
};

const QString kFinished = QStringLiteral("Download");
const QString kPartial = QStringLiteral("Downloading");

QString pathOf(const QString& tree, const QString& section) {
  return platform::cachesFolder() + '/' + tree + '/' + section;
}

QString made(const QString& folder) {
  files::createFolder(folder);
  return folder;
}

}  // namespace

DownloadCache& DownloadCache::sharedInstance() {
  return base::shared<Sections<DownloadCache>>()->all;
}
DownloadCache& DownloadCache::sharedInstanceForImage() {
  return base::shared<Sections<DownloadCache>>()->image;
}
DownloadCache& DownloadCache::sharedInstanceForAudio() {
  return base::shared<Sections<DownloadCache>>()->audio;
}
DownloadKeyCache& DownloadKeyCache::sharedInstance() {
  return base::shared<Sections<DownloadKeyCache>>()->all;
}
DownloadKeyCache& DownloadKeyCache::sharedInstanceForImage() {
  return base::shared<Sections<DownloadKeyCache>>()->image;
}
DownloadKeyCache& DownloadKeyCache::sharedInstanceForAudio() {
  return base::shared<Sections<DownloadKeyCache>>()->audio;
}

QString DownloadCache::cacheKey(const QString& url) const {
  if (url.isEmpty()) return QStringLiteral("");
  const qsizetype scheme = url.indexOf(QLatin1String("//"));
  QString rest = scheme < 0 ? url : url.mid(scheme + 2);
  rest = rest.mid(rest.indexOf('/') + 1);
  return QString::fromStdString(base::toHex(base::md5(rest.toStdString())));
}

QString DownloadKeyCache::cacheKey(const QString& key) const {
  QString name = key;
  name.replace('/', QLatin1String("%2F")).replace(QChar(0), QLatin1String("%00"));
  if (name == QLatin1String(".") || name == QLatin1String("..")) name.replace('.', "%2E");
  return name.isEmpty() ? name : files::safeName(name);
}

QString DownloadCache::cachePath() const {
  return made(pathOf(kFinished, subPath_));
}
QString DownloadCache::tempPath() const {
  return made(pathOf(kPartial, subPath_));
}

QString DownloadCache::cacheFile(const QString& url) const {
  return url.isNull() ? QString() : pathOf(kFinished, subPath_) + '/' + cacheKey(url);
}
QString DownloadCache::tempFile(const QString& url) const {
  return url.isNull() ? QString() : pathOf(kPartial, subPath_) + '/' + cacheKey(url);
}

bool DownloadCache::hasCachedForURL(const QString& url) const {
  return !url.isNull() && files::exists(cacheFile(url));
}

QByteArray DownloadCache::cacheForURL(const QString& url) const {
  return files::read(cacheFile(url)).value_or(QByteArray());
}

QString DownloadCache::fileForURL(const QString& url) const {
  return hasCachedForURL(url) ? cacheFile(url) : QString();
}

bool DownloadCache::cacheData(const QByteArray& data, const QString& url) {
  std::lock_guard lock(mutex_);
  return isNamed(url) && files::replace(cacheFile(url), data);
}

bool DownloadCache::cacheFile(const QString& path, const QString& url) {
  std::lock_guard lock(mutex_);
  return isNamed(url) && files::move(path, cachePath() + '/' + cacheKey(url));
}

bool DownloadCache::copyCacheFromURL(const QString& from, const QString& to) {
  std::lock_guard lock(mutex_);
  return isNamed(from) && isNamed(to) && files::copy(cacheFile(from), cacheFile(to));
}

void DownloadCache::clearCacheForURL(const QString& url) {
  std::lock_guard lock(mutex_);
  if (isNamed(url)) files::remove(cacheFile(url));
}

void DownloadCache::clearAllCache() {
  files::remove(cachePath());
  files::remove(tempPath());
}

int64_t DownloadCache::sizeOfCache() const {
  return files::folderSize(cachePath());
}
int64_t DownloadCache::sizeOfTemp() const {
  return files::folderSize(tempPath());
}
