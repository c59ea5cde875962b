#include "sdk/login/store/LoginFiles.h"

#include <QFile>

#include "platform/foundation/Files.h"
#include "platform/foundation/Folders.h"
#include "platform/foundation/PropertyList.h"
#include "sdk/login/store/AuthexLog.h"

QString dataSafeFilePathWithName(const QString& name) {
  const QString folder = platform::libraryFolder() + "/AuthexConf/";
  if (!makePrivateFolder(folder)) {
    authexInfo("dataSafeFilePathWithName create Directory Failed %@", folder);
  }
  return folder + name;
}

bool makePrivateFolder(const QString& path) {
  return platform::files::createFolder(path) &&
         QFile::setPermissions(path, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
}

std::optional<QVariantMap> readDictionaryFile(const QString& path) {
  const auto bytes = platform::files::read(path);
  const QVariant value = bytes ? platform::PropertyList::read(*bytes) : QVariant();
  if (value.typeId() != QMetaType::QVariantMap) return std::nullopt;
  return value.toMap();
}

bool writeDictionaryFile(const QString& path, const QVariantMap& values, base::Durable durable) {
  const QByteArray bytes = platform::PropertyList::write(values);
  return !bytes.isNull() && platform::files::replace(path, bytes, durable);
}
