#include "app/common/files/ZVFileManager.h"

#include <QDir>
#include <QFileInfo>

#include "app/common/LogModules.h"
#include "app/common/settings/CommonSources.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"

namespace files = platform::files;

namespace {

constexpr const char* kNoteTasks = "taskdb/%1/note.db";
constexpr const char* kUploadTasks = "taskdb/%1/upload.db";

QString storeOfUser(const char* pattern) {
  return QString(pattern).arg(CommonSources::currentUin());
}

QStringList storesOfAllUsers(const char* pattern) {
  const QString library = platform::libraryFolder() + '/';
  QStringList names;
  for (const QString& user : files::list(library + "taskdb")) {
    const QString name = QString(pattern).arg(user);
    if (files::exists(library + name)) names << name;
  }
  return names;
}

}  // namespace

QString ZVFileManager::pathOfCacheRoot() {
  return platform::documentsFolder() + "/Caches/";
}

QString ZVFileManager::creatpathIfNotExist(const QString& path) {
  if (!files::exists(path)) files::createFolder(path);
  return path;
}

QString ZVFileManager::lazyGetPathWithName(const QString& folder) {
  return creatpathIfNotExist(pathOfCacheRoot() + folder);
}

QString ZVFileManager::pathOfStorageObjectWithFolderName(const QString& folder, const QString& file,
                                                         bool associationUin) {
  const QString place = folder.isEmpty() ? pathOfCacheRoot() : lazyGetPathWithName(folder) + '/';
  const QString user =
      associationUin ? QString::number(CommonSources::currentUin()) + '_' : QString();
  return place + user + file;
}

QString ZVFileManager::pathOf(const Place& place, int64_t uin) {
  return pathOfStorageObjectWithFolderName(place.folder, QString::number(uin) + '_' + place.file,
                                           false);
}

std::optional<QByteArray> ZVFileManager::readArchive(const QString& path) {
  return files::read(path);
}

bool ZVFileManager::storageObject(const QVariant& object, const QString& path) {
  if (!object.isValid() || path.isEmpty()) return false;
  const QByteArray bytes = platform::Archive::write(object);
  return !bytes.isNull() && files::replace(path, bytes);
}

bool ZVFileManager::removeObjectAtPath(const QString& path) {
  const bool existed = files::exists(path);
  if (files::remove(path)) return true;
  platform::logDebug(kModuleFileManager, QString("fail removeObjectAtPath : %1    error : %2")
                                             .arg(path, existed ? "not removed" : "(null)"));
  return false;
}

bool ZVFileManager::removeFileWithPath(const QString& path) {
  if (files::remove(QString(path).remove("file://"))) return true;
  platform::logError(kModuleFileManager, "fileManager remove file error : " + path);
  return false;
}

void ZVFileManager::removeOpenInCopy(const QString& path) {
  const QString folder = QFileInfo(path).path();
  if (QFileInfo(folder).path() != openInCacheDir()) return;
  files::remove(path);
  QDir().rmdir(folder);  // unless another copy lies there
}

bool ZVFileManager::cleanAllStorageData() {
  const QString root = pathOfCacheRoot();
  if (!files::exists(root)) return false;
  if (files::remove(root)) return true;
  platform::logError(kModuleRecentFeed, "clean error : " + root);
  return false;
}

int64_t ZVFileManager::totalCacheSize() {
  return files::folderSize(pathOfCacheRoot());
}

ZVFileManager::TextSet ZVFileManager::loadSet(const QString& path) {
  const QVariant loaded = loadObjectFromObjectPath<>(path);
  return loaded.isValid() ? TextSet(loaded.value<QSet<QString>>()) : std::nullopt;
}

bool ZVFileManager::storeSet(const TextSet& set, const QString& path) {
  return set && storageObject(QVariant::fromValue(*set), path);
}

bool ZVFileManager::storagefastFilters(const QSet<QString>& filters, int64_t uin) {
  const QString path = pathOf(kFastFilters, uin);
  if (filters.isEmpty()) return !files::exists(path) || removeObjectAtPath(path);
  return storeSet(filters, path);
}

bool ZVFileManager::removeSplashPolicyCache() {
  return removeObjectAtPath(splashScreenPath());
}

platform::Url ZVFileManager::outputUrlWithFileId(const QString& fileId) {
  const QString name = files::safeName("CompressVideo_" + fileId + ".MOV");
  return platform::Url::fromFile(compressCachePath() + '/' + name);
}

QString ZVFileManager::uploadTaskDBName() {
  return storeOfUser(kUploadTasks);
}
QStringList ZVFileManager::uploadTaskDBNamesOfAllUsers() {
  return storesOfAllUsers(kUploadTasks);
}
QString ZVFileManager::downloadTaskDBName() {
  return storeOfUser("taskdb/%1/download.db");
}
QString ZVFileManager::noteTaskDBName() {
  return storeOfUser(kNoteTasks);
}
QStringList ZVFileManager::noteTaskDBNamesOfAllUsers() {
  return storesOfAllUsers(kNoteTasks);
}
QString ZVFileManager::previewFileDBName() {
  return storeOfUser("previewdb/%1/preview.db");
}
QString ZVFileManager::universalDBName() {
  return storeOfUser("tagdb/%1/tagdb.db");
}
