#include "sdk/login/store/LoginFiles.h"

#include <QSet>
#include <mutex>

#include "base/Process.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/records/PropertyList.h"
#include "sdk/login/store/log/AuthexLog.h"
#include "sdk/login/wire/PrivateFolder.h"

namespace {

/// The files that exist but could not be read.
class UnreadFiles {
 public:
  void note(const QString& path, bool isUnread) {
    const std::lock_guard lock(mutex_);
    isUnread ? void(paths_.insert(path)) : void(paths_.remove(path));
  }
  bool contains(const QString& path) const {
    const std::lock_guard lock(mutex_);
    return paths_.contains(path);
  }

 private:
  mutable std::mutex mutex_;
  QSet<QString> paths_;
};

}  // namespace

QString dataSafeFilePathWithName(const QString& name) {
  const QString folder = platform::libraryFolder() + "/AuthexConf/";
  if (!makePrivateFolder(folder)) {
    authexInfo("dataSafeFilePathWithName create Directory Failed %@", folder);
  }
  return folder + name;
}

std::optional<QByteArray> readLoginFile(const QString& path) {
  auto bytes = platform::files::read(path);
  base::shared<UnreadFiles>()->note(path, !bytes && platform::files::exists(path));
  return bytes;
}

bool writeLoginFile(const QString& path, const QByteArray& bytes, base::Durable durable) {
  if (!base::shared<UnreadFiles>()->contains(path)) {
    return platform::files::replace(path, bytes, durable);
  }
  authexError("%@ could not be read, so it is not overwritten", path);
  return false;
}

std::optional<QVariantMap> readDictionaryFile(const QString& path) {
  const auto bytes = readLoginFile(path);
  const QVariant value = bytes ? platform::PropertyList::read(*bytes) : QVariant();
  if (value.typeId() != QMetaType::QVariantMap) return std::nullopt;
  return value.toMap();
}

bool writeDictionaryFile(const QString& path, const QVariantMap& values, base::Durable durable) {
  const QByteArray bytes = platform::PropertyList::write(values);
  return !bytes.isNull() && writeLoginFile(path, bytes, durable);
}
