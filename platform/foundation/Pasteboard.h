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
  /// The one that every program knows. It holds one item: setting it replaces whatever was there.
  static Pasteboard general();
  /// One whose name nobody else has.
  static Pasteboard withUniqueName();

  const QString& name() const { return name_; }
  bool exists() const;

  /// Null when there is no such item. Another program may have written it: it is untrusted.
  QByteArray data(const QString& type) const;
  /// The same, and removes the item.
  QByteArray take(const QString& type) const;
  /// Null bytes remove the item. False when the disk refuses; then the old item stays.
  bool setData(const QString& type, const QByteArray& bytes) const;
  /// With all its items.
  void remove() const;

 private:
  QString path(const QString& type) const;

  QString name_;
  QString folder_;
};

}  // namespace platform
