#include "platform/foundation/Pasteboard.h"

#include "base/RandomSource.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"

namespace platform {
namespace {

constexpr size_t kLargestItem = 64 << 20;
const QString kGeneralName = QStringLiteral("general");

}  // namespace

Pasteboard::Pasteboard(const QString& name)
    : name_(name), folder_(rootFolder() + "/pasteboards/" + files::safeName(name)) {}

Pasteboard Pasteboard::general() {
  return Pasteboard(kGeneralName);
}

Pasteboard Pasteboard::withUniqueName() {
  return Pasteboard(QString::fromStdString(base::random().uuid()));
}

bool Pasteboard::exists() const {
  return files::isFolder(folder_);
}

QByteArray Pasteboard::data(const QString& type) const {
  return files::read(path(type), kLargestItem).value_or(QByteArray());
}

QByteArray Pasteboard::take(const QString& type) const {
  const QByteArray bytes = data(type);
  setData(type, {});
  return bytes;
}

bool Pasteboard::setData(const QString& type, const QByteArray& bytes) const {
  if (bytes.isNull()) return !files::exists(path(type)) || files::remove(path(type));
  if (!files::replace(path(type), bytes)) return false;
  if (name_ != kGeneralName) return true;
  for (const QString& item : files::list(folder_)) {
    if (item != files::safeName(type)) files::remove(folder_ + '/' + item);
  }
  return true;
}

void Pasteboard::remove() const {
  files::remove(folder_);
}

QString Pasteboard::path(const QString& type) const {
  return folder_ + '/' + files::safeName(type);
}

}  // namespace platform
