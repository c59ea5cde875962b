#pragma once

#include "sdk/login/store/tickets/SingleItemWrapper.h"

/// A few secrets in a file of their own. The keychain item of the same name is where earlier
/// versions kept them: it is only read and reset. One thread at a time.
class SafeSingleItemWrapper {
 public:
  explicit SafeSingleItemWrapper(const QString& identifier, const QString& accessGroup = {});

  QByteArray fileStoreForKey(const QString& key) const { return values_.value(key).toByteArray(); }
  QByteArray keyChainStoreForKey(const QString& key) const { return item_.objectForKey(key); }
  /// True when the value is in the file. It stays in memory either way.
  bool setFileStoreObject(const QByteArray& value, const QString& key);
  /// Removes the keychain item, and from the file everything but the value under this key.
  void resetSafeKeychainItem(const QString& keptKey);

 private:
  const QString filePath_;
  QVariantMap values_;
  bool isSaved_ = true;
  SingleItemWrapper item_;
};
