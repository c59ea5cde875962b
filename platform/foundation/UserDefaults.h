#pragma once

#include <QString>
#include <QVariantMap>
#include <memory>
#include <mutex>

namespace platform {

/// Small settings: property-list values under text keys. They live in memory and in one small file;
/// a setter returns when the value survives the death of the program. Damage to the file costs the
/// last change. Any thread.
class UserDefaults {
 public:
  /// Those of this phone. They outlive an emptied home folder.
  static const std::shared_ptr<UserDefaults>& standard();

  UserDefaults();
  explicit UserDefaults(QString path);

  /// Invalid when missing: a stored false or 0 is not.
  QVariant value(const QString& key) const;
  /// These convert: missing is 0, false or null, a text counts by the number it begins with.
  int64_t integer(const QString& key) const;
  bool boolean(const QString& key) const;
  QString text(const QString& key) const;
  QVariantMap all() const;

  /// A null value removes the key. False when the value fits no property list, is too large to be
  /// read back, or the disk refuses; then the old one stays.
  bool set(const QString& key, const QVariant& value);
  /// Several changes in one write: all of them, or none.
  bool setAll(const QVariantMap& changes);
  bool remove(const QString& key) { return set(key, {}); }
  bool clear();

  /// What a missing key reads as. Not stored, not cleared.
  void setFallback(const QString& key, const QVariant& value);

 private:
  /// False while the file exists but cannot be read. Call with the lock held.
  bool load() const;
  bool store(QVariantMap values);
  QString previousPath() const { return path_ + ".previous"; }

  const QString path_;
  mutable std::mutex mutex_;
  mutable bool loaded_ = false;
  mutable QVariantMap values_;
  QVariantMap fallback_;
};

}  // namespace platform
