#include "journey/DiskFiles.h"

#include <QFile>

#include "platform/foundation/files/Files.h"

namespace journey {

bool DiskFiles::openFile(const QString& path, int64_t) {
  return platform::files::isFile(path);
}

uint64_t DiskFiles::getFileLength(const QString& path, int64_t) {
  return static_cast<uint64_t>(platform::files::size(path));
}

QByteArray DiskFiles::getData(const QString& path, int64_t, uint64_t offset, uint64_t size) {
  QFile file(path);
  if (!file.open(QIODevice::ReadOnly) || !file.seek(static_cast<qint64>(offset))) return {};
  return file.read(static_cast<qint64>(size));
}

}  // namespace journey
