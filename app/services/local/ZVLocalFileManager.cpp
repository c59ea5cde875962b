#include "app/services/local/ZVLocalFileManager.h"

#include <QDir>
#include <QFileInfo>
#include <QRegularExpression>
#include <filesystem>

#include "app/common/LogModules.h"
#include "app/common/files/Coding.h"
#include "app/common/files/ZVFileManager.h"
#include "app/common/items/CloudItems.h"
#include "base/Process.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/files/KeyValueStore.h"
#include "platform/ui/view/Drawing.h"
#include "sdk/transfer/download/DownloadCache.h"

namespace files = platform::files;

namespace {

constexpr double kThumbQuality = 0.6;

DownloadKeyCache& cache() {
  return DownloadKeyCache::sharedInstance();
}

std::array<DownloadCache*, 3> allCaches() {
  return {&cache(), &DownloadKeyCache::sharedInstanceForImage(),
          &DownloadKeyCache::sharedInstanceForAudio()};
}

QByteArray linkKey(const ZelvarFile& file) {
  return co_hexString(file.sha()).toUtf8();
}

/// What tells a source from the file that it becomes when somebody edits it. Some programs keep its
/// date, but none the time of its last change.
QVariantList linkTo(const QString& path) {
  const QFileInfo file(path);
  return {path, file.lastModified().toMSecsSinceEpoch(),
          file.metadataChangeTime().toMSecsSinceEpoch()};
}

/// The upload source or the opened-in copy.
QString ownCopy(const ZelvarFile& file) {
  const QString source = ZVLocalFileManager::uploadFilePath(file);
  return source.isNull() ? ZVLocalFileManager::openInFilePath(file) : source;
}

bool isInAppFolders(const QString& path) {
  const QString clean = QDir::cleanPath(path);
  return std::ranges::any_of(
      std::array{platform::documentsFolder(), platform::libraryFolder(),
                 platform::temporaryFolder()},
      [&](const QString& folder) { return clean.startsWith(QDir::cleanPath(folder) + '/'); });
}

bool isSameFile(const QString& one, const QString& other) {
  std::error_code failed;
  return std::filesystem::equivalent(one.toStdString(), other.toStdString(), failed);
}

/// The name is untrusted: it may neither leave the folder nor replace a cached content.
QString readablePath(const ZelvarFile& file) {
  static const QRegularExpression digest("^[0-9a-f]{40}");
  const QString name = file.name().section('/', -1);
  if (name.isEmpty() || name == "." || name == "..") return {};
  return cache().cacheFile(name.contains(digest) ? '_' + name : name);
}

void linkDownload(const ZelvarFile& file, const QString& path) {
  const QString download = ZVLocalFileManager::downloadFilePath(file);
  if (isSameFile(download, path)) return;
  files::remove(path);
  if (files::link(download, path)) return;
  platform::logError(
      kModuleNone,
      QString("创建软链接失败，sourcePath:%1 error:%2").arg(download, strerror(errno)));
}

}  // namespace

const std::shared_ptr<ZVLocalFileManager>& ZVLocalFileManager::sharedInstance() {
  return base::shared<ZVLocalFileManager>();
}

bool ZVLocalFileManager::hasLocalFile(const ZelvarFile& file) {
  return !ownCopy(file).isNull() || hasDownloadFile(file);
}

QString ZVLocalFileManager::localFilePath(const ZelvarFile& file) {
  const QString own = ownCopy(file);
  return own.isNull() ? downloadFilePath(file) : own;
}

QString ZVLocalFileManager::localFilePathWithExtention(const ZelvarFile& file) {
  const QString own = ownCopy(file);
  return own.isNull() ? downloadFilePathWithExtention(file, true) : own;
}

QString ZVLocalFileManager::readableFilePath(const ZelvarFile& file) {
  const QString own = ownCopy(file);
  return own.isNull() ? downloadReadableFilePath(file) : own;
}

QString ZVLocalFileManager::uploadFilePath(const ZelvarFile& file) {
  return sharedInstance()->sourcePath(file);
}

bool ZVLocalFileManager::hasOpenInFile(const ZelvarFile& file) {
  return !file.filePath().isEmpty() && files::exists(file.filePath());
}

QString ZVLocalFileManager::openInFilePath(const ZelvarFile& file) {
  return hasOpenInFile(file) ? file.filePath() : QString();
}

/// A power cut may have left only a part of it.
bool ZVLocalFileManager::hasDownloadFile(const ZelvarFile& file) {
  const QString key = downloadKey(file);
  const bool isWhole = file.sha().isEmpty() ||
                       static_cast<uint64_t>(files::size(cache().cacheFile(key))) >= file.size();
  return isWhole && cache().hasCachedForURL(key);
}

QString ZVLocalFileManager::downloadFilePath(const ZelvarFile& file) {
  return cache().cacheFile(downloadKey(file));
}

QString ZVLocalFileManager::downloadFilePathWithExtention(const ZelvarFile& file, bool create) {
  if (!hasDownloadFile(file)) return {};
  const QString path = cache().cacheFile(downloadKey(file) + '.' + QFileInfo(file.name()).suffix());
  if (create) linkDownload(file, path);
  return path;
}

QString ZVLocalFileManager::downloadReadableFilePath(const ZelvarFile& file) {
  if (!hasDownloadFile(file)) return {};
  const QString path = readablePath(file);
  if (!path.isNull()) linkDownload(file, path);
  return path;
}

bool ZVLocalFileManager::hasTempFile(const ZelvarFile& file) {
  return files::isFile(cache().tempFile(downloadKey(file)));
}

void ZVLocalFileManager::deleteTempFile(const ZelvarFile& file) {
  if (hasTempFile(file)) files::remove(cache().tempFile(downloadKey(file)));
}

void ZVLocalFileManager::deleteLocalFile(const ZelvarFile& file) {
  const QString own = ownCopy(file);
  if (own.isNull() || !isInAppFolders(own)) return deleteDownloadFile(file);
  const QString linked = downloadFilePathWithExtention(file, false);
  if (!linked.isNull()) files::remove(linked);
  files::remove(own);
}

void ZVLocalFileManager::deleteDownloadFile(const ZelvarFile& file) {
  if (!hasDownloadFile(file)) return;
  files::remove(downloadFilePathWithExtention(file, false));
  const QString download = downloadFilePath(file);
  if (isSameFile(download, readablePath(file))) files::remove(readablePath(file));
  files::remove(download);
}

uint64_t ZVLocalFileManager::sizeOfCache() {
  int64_t size = 0;
  for (const DownloadCache* each : allCaches()) size += each->sizeOfCache() + each->sizeOfTemp();
  return static_cast<uint64_t>(size);
}

void ZVLocalFileManager::clearCache() {
  for (DownloadCache* each : allCaches()) each->clearAllCache();
}

bool ZVLocalFileManager::saveLink(const ZelvarFile& file, const platform::Url& srcUrl) {
  const QString path = srcUrl.isFile() ? srcUrl.path() : srcUrl.text();
  if (file.sha().isEmpty() || !files::isFile(path)) return false;
  const auto links = sharedInstance()->levelDB();
  return links && links->put(linkKey(file), platform::Archive::write(linkTo(path)));
}

QString ZVLocalFileManager::sourcePath(const ZelvarFile& file) {
  const QByteArray key = linkKey(file);
  const auto links = key.isEmpty() ? nullptr : levelDB();
  const auto stored = links ? links->get(key) : std::nullopt;
  if (!stored) return {};
  const QVariant link = platform::Archive::read<>(*stored);
  const QVariantList parts = link.toList();  // older versions have written fewer, or only a path
  const QString path = parts.isEmpty() ? link.toString() : parts.first().toString();
  if (!files::isFile(path)) {
    links->remove(key);
    return {};
  }
  // A source that was edited after its upload is no copy of the cloud file any more. A photo that
  // was turned has the same size as before.
  const auto size = static_cast<uint64_t>(files::size(path));
  const bool isEdited = (file.size() != 0 && size != file.size() && size != file.origSize()) ||
                        parts != linkTo(path).first(parts.size());
  return isEdited ? QString() : path;
}

void ZVLocalFileManager::saveThumb(const ZelvarFile& file, const ZVAssetInfoPtr& asset) {
  if (!asset || !asset->phasset()) return;
  const auto save = [&](int64_t size, ZVThubmType type) {
    const QString path = cachePathWithSize(file, size);
    if (path.isNull() || files::exists(path)) return;
    asset->requestImageForZVAssetType(
        type, [path, queue = sharedInstance()->saveThumbQueue_](const ui::Image& image) {
          if (image) queue.async([=] { files::replace(path, ui::jpegFile(image, kThumbQuality)); });
        });
  };
  save(256, ZVThubmType::middle);
  if (asset->type() == ZVAssetInfo::Type::video) save(640, ZVThubmType::screen);
}

ui::Image ZVLocalFileManager::localThumbWithKey(const QString& key) {
  const QByteArray bytes = key.isEmpty() ? QByteArray() : cache().cacheForURL(key);
  return bytes.isEmpty() ? ui::Image() : ui::Image::decoded(bytes);
}

void ZVLocalFileManager::closeDatabase() {
  const std::lock_guard lock(mutex_);
  levelDB_.reset();
}

std::shared_ptr<platform::KeyValueStore> ZVLocalFileManager::levelDB() {
  const std::lock_guard lock(mutex_);
  if (!levelDB_) levelDB_ = platform::KeyValueStore::open(ZVFileManager::uploadLinkDBName());
  return levelDB_;
}
