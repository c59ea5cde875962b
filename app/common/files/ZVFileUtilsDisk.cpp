#include <QBuffer>
#include <QFileInfo>

#include "app/common/LogModules.h"
#include "app/common/files/Coding.h"
#include "app/common/files/ZVFileUtils.h"
#include "base/Digest.h"
#include "base/Text.h"
#include "platform/foundation/DeviceFacts.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/text/Text.h"
#include "platform/media/Pictures.h"

namespace files = platform::files;

namespace {

void logFailure(const QString& text) {
  platform::logError(kModuleNone, text);
}

/// Two pictures of one name have thumbnails of their own, and so has an edited one.
QString thumbnailPath(const QString& path, int size) {
  const QFileInfo file(path);
  const QString content =
      QString("%1|%2|%3")
          .arg(file.absoluteFilePath(), QString::number(file.lastModified().toMSecsSinceEpoch()),
               QString::number(file.size()));
  const QStringList parts{md5Hash(content), QString::number(size),
                          platform::lastPathComponent(path)};
  return platform::temporaryFolder() + files::safeName(parts.join('_'));
}

}  // namespace

bool ZVFileUtils::createDirAtPath(const QString& path) {
  if (files::isFolder(path)) return true;
  if (files::exists(path)) files::remove(path);
  if (files::createFolder(path)) return true;
  logFailure(QString("createDirPath for path:%1 fail, cause:%2 ").arg(path, "not made"));
  return false;
}

const QStringList& ZVFileUtils::directoryWhiteList() {
  static const QStringList names{"AuthexConf"};
  return names;
}

void ZVFileUtils::deleteFileRecursive(const QString& path, const QStringList& kept) {
  const QFileInfo entry(path);
  if (path.isEmpty() || kept.contains(path) || (!entry.exists() && !entry.isSymLink())) return;
  if (entry.isDir() && !entry.isSymLink()) {
    for (const QString& name : files::list(path)) {
      if (!directoryWhiteList().contains(name)) deleteFileRecursive(path + '/' + name, kept);
    }
  } else if (!files::remove(path)) {
    logFailure(QString("Delete file error:%1 path:%2").arg("not removed", path));
  }
}

bool ZVFileUtils::moveFileFrom(const QString& from, const QString& to) {
  if (from.isEmpty() || to.isEmpty()) return false;
  if (files::move(from, to)) return true;
  logFailure(QString("移动文件(%1)到(%2)失败 : %3").arg(from, to, "not moved"));
  return false;
}

ZVFileUtils::Md5 ZVFileUtils::getMd5(const QString& path) {
  const auto file = files::open(path, base::FileMode::read);
  if (!file) return {};
  base::Md5 sum;
  int64_t size = 0;
  std::string piece(base::kDigestPiece, '\0');
  for (;;) {
    const auto count = file->read(piece.data(), piece.size());
    if (!count) return {};
    if (*count == 0) break;
    sum.add({piece.data(), *count});
    size += static_cast<int64_t>(*count);
  }
  return {QString::fromStdString(base::toHex(sum.finish())), size};
}

QSizeF ZVFileUtils::sizeOfImagePath(const QString& path) {
  const auto facts = platform::media::probePicture(path);
  return facts ? facts->pixelSize : QSize(0, 0);
}

ui::Image ZVFileUtils::thumbImage(const QString& path, int size) {
  if (path.isNull()) return {};
  const QString kept = thumbnailPath(path, size);
  if (const auto png = files::read(kept)) return ui::Image::decoded(*png);
  const ui::Image thumbnail(platform::media::readPicture(path, {{size, size}}));
  QBuffer png;
  if (thumbnail && thumbnail.pixels().save(&png, "PNG")) files::replace(kept, png.data());
  return thumbnail;
}

/// Not in the temporary folder: clearing the cache would take the pictures of unsent notes.
QString ZVFileUtils::noteImageCachePathWithName(const QString& name) {
  const QString folder = platform::libraryFolder() + "/NotePictures/";
  files::createFolder(folder);
  return folder + files::safeName(name + ".jpg");
}
QString ZVFileUtils::nameOfImagePath(const QString& path) {
  return platform::withoutPathExtension(platform::lastPathComponent(path));
}
QString ZVFileUtils::refreshNoteImagePath(const QString& path) {
  return files::exists(path) ? path : noteImageCachePathWithName(nameOfImagePath(path));
}

int64_t ZVFileUtils::getMemoryWarningThreshold() {
  return static_cast<int64_t>(0.3 *
                              static_cast<double>(platform::DeviceFacts::current().memoryBytes));
}
