#include "platform/foundation/Pasteboard.h"

#include "platform/foundation/Files.h"
#include "platform/foundation/Folders.h"

namespace platform {
namespace {

constexpr size_t kLargestItem = 64 << 20;

}  // namespace

Pasteboard::Pasteboard(const QString& name)
    : folder_(rootFolder() + "/pasteboards/" + files::safeName(name)) {}

QByteArray Pasteboard::data(const QString& type) const {
  return files::read(path(type), kLargestItem).value_or(QByteArray());
}

bool Pasteboard::setData(const QString& type, const QByteArray& bytes) const {
  if (!bytes.isNull()) return files::replace(path(type), bytes);
  return !files::exists(path(type)) || files::remove(path(type));
}

QString Pasteboard::path(const QString& type) const {
  return folder_ + '/' + files::safeName(type);
}

}  // namespace platform
