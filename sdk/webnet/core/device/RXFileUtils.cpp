#include "sdk/webnet/core/device/RXFileUtils.h"

#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/records/Archive.h"

namespace webnet::RXFileUtils {

QString rootPath() {
  return platform::libraryFolder() + "/Caches/RXWebView";
}

bool save(const QVariant& value, const QString& fileName) {
  const QByteArray bytes = platform::Archive::write(value);
  return !bytes.isEmpty() && platform::files::replace(rootPath() + '/' + fileName, bytes);
}

QVariant load(const QString& fileName) {
  const auto bytes = platform::files::read(rootPath() + '/' + fileName);
  return bytes ? platform::Archive::read<>(*bytes) : QVariant();
}

bool deleteFileWithName(const QString& fileName) {
  return !fileName.isEmpty() && platform::files::remove(rootPath() + '/' + fileName);
}

}  // namespace webnet::RXFileUtils
