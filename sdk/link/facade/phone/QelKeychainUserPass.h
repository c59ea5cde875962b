#pragma once

#include <QString>
#include <QVariant>
#include <optional>

/// Archived values of the link under a key: in the keychain, or in a file below Documents/data. Any
/// thread.
class QelKeychainUserPass {
 public:
  /// False, and the old item stands, when it was not written.
  static bool save(const QString& key, const QVariant& data);
  /// Invalid when it is missing or cannot be read.
  static QVariant load(const QString& key);
  /// The same, but nullopt when the keychain cannot be read: the item may well exist.
  static std::optional<QVariant> tryLoad(const QString& key);
  static bool remove(const QString& key);

  /// Makes the folder.
  static QString filePath(const QString& key);
  /// `encrypt` binds the file to this device.
  static bool saveByFile(const QString& key, const QVariant& data, bool encrypt);
  static QVariant loadByFile(const QString& key, bool encrypt);
  static void deleteByFile(const QString& key);
};
