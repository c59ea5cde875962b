#include "platform/foundation/UserDefaults.h"

#include <QFile>

#include "base/Files.h"
#include "base/Log.h"
#include "base/Process.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/records/PropertyList.h"
#include "platform/foundation/records/PropertyListForms.h"
#include "platform/foundation/text/Convert.h"
#include "platform/foundation/text/Text.h"

namespace platform {
namespace {

/// Ends the name of a file that is kept for support.
const QString kDamaged = QStringLiteral(".damaged");

/// False also for a value that is nested more deeply than the reader follows.
bool canBeReadBack(const QVariant& plain) {
  return plain.isValid() &&
         readBinaryPropertyList(writeBinaryPropertyList(QVariantMap{{"key", plain}})).isValid();
}

}  // namespace

const std::shared_ptr<UserDefaults>& UserDefaults::standard() {
  return base::shared<UserDefaults>();
}

UserDefaults::UserDefaults() : UserDefaults(rootFolder() + "/preferences") {}

UserDefaults::UserDefaults(QString path) : path_(std::move(path)) {
  load();
}

bool UserDefaults::load() const {
  if (loaded_) return true;
  std::error_code failed;
  if (!std::filesystem::exists(QFile::encodeName(path_).toStdString(), failed)) {
    return loaded_ = !failed;
  }
  const auto bytes = files::read(path_);
  if (!bytes) {
    base::logError("UserDefaults", "the settings cannot be read just now");
    return false;
  }
  const QVariant values = PropertyList::read(*bytes);
  if (values.typeId() == QMetaType::QVariantMap) {
    values_ = values.toMap();
    return loaded_ = true;
  }
  base::logError("UserDefaults", "the settings are damaged; going back to the last but one");
  files::remove(path_ + kDamaged);
  files::link(path_, path_ + kDamaged);
  const bool isReplaced = files::move(previousPath(), path_) || files::remove(path_);
  return isReplaced && load();
}

QVariant UserDefaults::value(const QString& key) const {
  std::lock_guard lock(mutex_);
  load();
  const auto found = values_.constFind(key);
  return found != values_.constEnd() ? *found : fallback_.value(key);
}

int64_t UserDefaults::integer(const QString& key) const {
  const QVariant found = value(key);
  return found.typeId() == QMetaType::QString ? integerValue(found.toString()) : found.toLongLong();
}

bool UserDefaults::boolean(const QString& key) const {
  const QVariant found = value(key);
  if (found.typeId() != QMetaType::QString) return found.toBool();
  const QString text = found.toString().trimmed();
  return integerValue(text) != 0 || text.startsWith('y', Qt::CaseInsensitive) ||
         text.startsWith('t', Qt::CaseInsensitive);
}

QString UserDefaults::text(const QString& key) const {
  const QVariant found = value(key);
  return found.isValid() ? found.toString() : QString();
}

QVariantMap UserDefaults::all() const {
  std::lock_guard lock(mutex_);
  load();
  return values_;
}

bool UserDefaults::set(const QString& key, const QVariant& value) {
  return setAll({{key, value}});
}

bool UserDefaults::setAll(const QVariantMap& changes) {
  std::lock_guard lock(mutex_);
  if (!load()) return false;
  QVariantMap values = values_;
  bool isChanged = false;
  for (auto change = changes.begin(); change != changes.end(); ++change) {
    const QVariant plain = PropertyList::plain(*change);
    if (!isNone(*change) && !canBeReadBack(plain)) {
      base::logError("UserDefaults", "not a setting: " + change.key().toStdString());
      return false;
    }
    const QVariant old = values_.value(change.key());
    if (old.typeId() == plain.typeId() && old == plain) continue;
    isChanged = true;
    plain.isValid() ? void(values.insert(change.key(), plain)) : void(values.remove(change.key()));
  }
  return !isChanged || store(std::move(values));
}

bool UserDefaults::clear() {
  std::lock_guard lock(mutex_);
  // A full disk has no room for an empty file either.
  for (const QString& file : {previousPath(), path_ + kDamaged, path_}) files::remove(file);
  loaded_ = false;
  values_.clear();
  return load() && values_.isEmpty();
}

void UserDefaults::setFallback(const QString& key, const QVariant& value) {
  std::lock_guard lock(mutex_);
  fallback_.insert(key, value);
}

bool UserDefaults::store(QVariantMap values) {
  const QByteArray bytes = writeBinaryPropertyList(values);
  if (bytes.size() > kLargestPropertyList) {
    base::logError("UserDefaults", "the settings would become too large to read");
    return false;
  }
  files::remove(previousPath());
  files::link(path_, previousPath());
  if (!base::replaceFile(QFile::encodeName(path_).toStdString(), viewOf(bytes),
                         base::Durable::process)) {
    base::logError("UserDefaults", "the settings cannot be written");
    return false;
  }
  values_ = std::move(values);
  return true;
}

}  // namespace platform
