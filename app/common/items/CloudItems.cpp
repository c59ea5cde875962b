#include "app/common/items/CloudItems.h"

#include "app/common/LogModules.h"
#include "app/common/files/Coding.h"
#include "app/common/files/ZVFileUtils.h"
#include "base/Process.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/records/Settable.h"
#include "platform/foundation/text/Text.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarNote.h"
#include "sdk/transfer/download/DownloadCache.h"

namespace {

const QString kRootName = QStringLiteral("Zelvar");
constexpr qsizetype kSchemeLength = 7;  // of "http://"
constexpr qsizetype kMostLogos = 4;

struct CurrentLoginUser : platform::Settable<ZelvarUserPtr> {};

const ZelvarNote* asNote(const ZelvarFile& file) {
  return dynamic_cast<const ZelvarNote*>(&file);
}

QString digestOrId(const ZelvarFile& file) {
  if (file.fid().isEmpty()) return {};
  if (!file.sha().isEmpty()) return co_hexString(file.sha());
  platform::logError(kModuleNone, QString("下载文件SHA出现异常！fid:%1 sha:%2")
                                      .arg(file.fid(), platform::describe(file.sha())));
  return file.fid();
}

/// An id is the service's text, and a key becomes a file name.
QString safeKey(const QString& key) {
  if (!key.contains('/') && !key.contains("..")) return key;
  return sha1Hash(key);
}

QString thumbExtension(const ZelvarFile& file, int64_t size) {
  if (file.type() == ZelvarFile::picture) return "jpg";
  if (file.type() != ZelvarFile::video) return {};
  return size == kFullSize ? platform::pathExtension(file.name()) : "jpg";
}

QString pathBelow(QString path, const ZelvarDirList& dirs) {
  for (const ZelvarDirPtr& dir : dirs) path += '/' + dir->name();
  return path;
}

/// The cache keeps what lay in a deleted folder.
QString pathFromRoot(const QByteArray& dirkey) {
  const ZelvarDirPtr root = rootZelvarDir();
  const ZelvarDirList dirs = base::shared<ZelvarSDK>()->getDirFullParent(dirkey);
  const QByteArray top = dirs.isEmpty() ? dirkey : dirs.first()->pdirkey();
  return root && top != root->dirkey() ? QString() : pathBelow(kRootName, dirs);
}

}  // namespace

bool isImageFile(const ZelvarFile& file) {
  return file.type() != 0 ? file.type() == ZelvarFile::picture
                          : ZVFileUtils::isImageFile(file.name());
}

bool isVideoFile(const ZelvarFile& file) {
  return file.type() != 0 ? file.type() == ZelvarFile::video
                          : ZVFileUtils::isVideoFile(file.name());
}

bool isNote(const ZelvarFile& file) {
  return file.type() != 0 ? file.type() == ZelvarFile::note : asNote(file) != nullptr;
}

bool isThumbType(const ZelvarFile& file) {
  return isVideoFile(file) || isImageFile(file) ||
         (isNote(file) && file.thumbUrl().size() > kSchemeLength);
}

QString downloadKey(const ZelvarFile& file) {
  const ZelvarNote* const note = asNote(file);
  return safeKey(note ? note->downloadKey() : digestOrId(file));
}

QString thumbURLWithSize(const ZelvarFile& file, int64_t size) {
  const ZelvarNote* const note = asNote(file);
  return note ? note->thumbURLWithSize(size) : ZelvarSDK::getThumbURL(file, size);
}

QString cacheKeyForUrlString(const ZelvarFile& file, const QString& url, int64_t size) {
  QString key = downloadKey(file);
  if (key.isEmpty()) {
    const QString source = url.isNull() ? thumbURLWithSize(file, size) : url;
    const bool isLocal = source.startsWith('/') || source.startsWith("file:");
    return isLocal ? platform::lastPathComponent(source) : QString();
  }
  if (size != kFullSize) key += '_' + QString::number(size);
  const QString extension = thumbExtension(file, size);
  return extension.isEmpty() ? key : key + '.' + extension;
}

QString cacheKeyWithSize(const ZelvarFile& file, int64_t size) {
  return cacheKeyForUrlString(file, {}, size);
}

QString cachePathWithSize(const ZelvarFile& file, int64_t size) {
  return DownloadKeyCache::sharedInstance().cacheFile(cacheKeyWithSize(file, size));
}

QString cacheFilePathWithSize(const ZelvarDir& dir, int64_t size) {
  const ZelvarFilePtr cover = dir.coverFile();
  return cover ? cachePathWithSize(*cover, size) : QString();
}

QString fullPath(const ZelvarFile& file) {
  return pathFromRoot(file.pdirkey());
}

QString fullPath(const ZelvarDir& dir) {
  return pathFromRoot(dir.dirkey());
}

QString shareAlbumFullPath(const ZelvarFile& file) {
  return pathBelow("共享目录/" + file.shareRootDirName(),
                   base::shared<ZelvarSDK>()->getShareAlbumDirFullParent(file.pdirkey()));
}

QStringList userListLogos(const ZelvarDir& dir) {
  QStringList logos;
  for (const ZelvarUserPtr& member : dir.userList().mid(0, kMostLogos)) {
    if (!member->logo().isEmpty()) logos << member->logo();
  }
  return logos;
}

ZelvarUserPtr currentLoginUser() {
  return base::shared<CurrentLoginUser>()->get();
}

void setCurrentLoginUser(ZelvarUserPtr user) {
  base::shared<CurrentLoginUser>()->set(std::move(user));
}

ZelvarDirPtr rootZelvarDir() {
  const ZelvarUserPtr user = currentLoginUser();
  if (!user || user->mainkey().isEmpty()) {
    platform::logError(kModuleNone, "mainkey为空！！！！");
    return nullptr;
  }
  auto root = std::make_shared<ZelvarDir>();
  root->setDirkey(user->mainkey());
  root->setName(kRootName);
  return root;
}
