#pragma once

#include <QByteArray>
#include <QString>

namespace platform {

/// A named pasteboard: bytes under type names, shared by all programs of this phone. It outlives
/// the app's home folder. Every call goes to the disk, and the last writer wins. Any thread.
class Pasteboard {
 public:
  /// The pasteboard comes into being with its first item.
  explicit Pasteboard(const QString& name);

  /// Null when there is no such item. Another program may have written it: it is untrusted.
  QByteArray data(const QString& type) const;
  /// Null bytes remove the item. False when the disk refuses; then the old item stays.
  bool setData(const QString& type, const QByteArray& bytes) const;

 private:
  QString path(const QString& type) const;

  const QString folder_;
};

}  // namespace platform
