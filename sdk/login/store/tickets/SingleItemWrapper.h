#pragma once

#include <QByteArray>
#include <QString>
#include <QVariantMap>

inline const QString kSecAttrAccount = QStringLiteral("acct");
inline const QString kSecValueData = QStringLiteral("v_Data");

/// One item of the keychain, with its attributes; read once. One thread at a time.
class SingleItemWrapper {
 public:
  explicit SingleItemWrapper(const QString& identifier, const QString& accessGroup = {});

  QByteArray objectForKey(const QString& key) const { return item_.value(key).toByteArray(); }
  /// False for null bytes, for the value that it has already, and when the keychain refuses.
  bool setObject(const QByteArray& value, const QString& key);
  void resetKeychainItem();

 private:
  const QString name_;
  QVariantMap item_;
};
