#include "platform/foundation/Bundle.h"

#include <QCoreApplication>
#include <QDir>

#include "base/Log.h"
#include "base/Process.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/records/PropertyList.h"

namespace platform {
namespace {

constexpr auto kInformation = "/Info.plist";

QString findFolder() {
  const QString given = qEnvironmentVariable("ZELVAR_RESOURCES");
  if (!given.isEmpty()) return given;
  QDir folder(QCoreApplication::applicationDirPath());
  const QString installed = folder.absoluteFilePath("../share/zelvar");
  if (files::isFile(installed + kInformation)) return QDir::cleanPath(installed);
  do {
    const QString own = folder.absoluteFilePath("app/resources");
    if (files::isFile(own + kInformation)) return own;
  } while (folder.cdUp());
  base::logError("Bundle", "the program's resources are missing");
  return installed;
}

}  // namespace

const std::shared_ptr<Bundle>& Bundle::main() {
  return base::shared<Bundle>();
}

Bundle::Bundle() : Bundle(findFolder()) {}

Bundle::Bundle(QString folder)
    : folder_(std::move(folder)),
      information_(
          PropertyList::read(files::read(folder_ + kInformation).value_or(QByteArray())).toMap()) {}

QString Bundle::text(const QString& key) const {
  const QVariant found = value(key);
  return found.typeId() == QMetaType::QString ? found.toString() : QString();
}

QString Bundle::resource(const QString& name, const QString& type) const {
  if (name.isEmpty() || name.contains("..")) return {};
  const QString path = folder_ + '/' + name + (type.isEmpty() ? QString() : '.' + type);
  return files::exists(path) ? path : QString();
}

}  // namespace platform
