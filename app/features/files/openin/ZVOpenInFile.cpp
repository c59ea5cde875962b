#include "app/features/files/openin/ZVOpenInFile.h"

#include "app/common/files/ZVFileManager.h"
#include "app/common/files/ZVFileUtils.h"
#include "base/Clock.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/text/Text.h"

namespace {

/// Named by the seconds. A file of the same name there may still wait for its upload.
QString freeFolderFor(const QString& name) {
  for (int64_t seconds = base::clock().wallMs() / 1000;; ++seconds) {
    const QString folder = ZVFileManager::openInCacheDir() + '/' + QString::number(seconds);
    if (!platform::files::exists(folder + '/' + name)) return folder;
  }
}

}  // namespace

ZVOpenInFile ZVOpenInFile::buildOpenInFileWithFileURL(const platform::Url& url) {
  const QString incoming = url.path();
  const QString name = platform::lastPathComponent(incoming);
  const QString folder = freeFolderFor(name);
  const QString own = folder + '/' + name;
  const bool isMoved =
      platform::files::createFolder(folder) && ZVFileUtils::moveFileFrom(incoming, own);
  const QString path = isMoved ? own : incoming;
  return {.name = name, .size = platform::files::size(path), .sourcePath = path};
}

ui::Image ZVOpenInFile::thumbOfSizeMode(int size) const {
  const bool isPicture = isLocalFile() && ZVFileUtils::isImageFile(name);
  return isPicture ? ZVFileUtils::thumbImage(sourcePath, size) : ui::Image();
}
