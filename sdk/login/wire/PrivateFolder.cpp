#include "sdk/login/wire/PrivateFolder.h"

#include <QFile>

#include "platform/foundation/files/Files.h"

bool makePrivateFolder(const QString& path) {
  return platform::files::createFolder(path) &&
         QFile::setPermissions(path, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
}
