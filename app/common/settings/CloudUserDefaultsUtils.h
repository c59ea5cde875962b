#pragma once

#include <QString>
#include <QVariant>

/// The app's small settings: global ones, and those that each user of this phone has for himself.
/// Every change is on disk when the call returns. Any thread.
class CloudUserDefaultsUtils {
 public:
  /// An invalid value removes the key.
  static void setObject(const QVariant& object, const QString& key);
  static QVariant objectForKey(const QString& key);
  static void setInteger(int64_t value, const QString& key);
  static int64_t integerForKey(const QString& key);
  static void setBool(bool value, const QString& key);
  static bool boolForKey(const QString& key);
  static void removeObjectForKey(const QString& key);

  /// "10001_name" for the signed-in user, "0_name" when there is none.
  static QString getUserCfgKey(const QString& name);
  static QString getUserCfgKey(const QString& name, int64_t uin);
  static void setUserObject(const QVariant& object, const QString& name);
  static QVariant objectForUserKey(const QString& name);
  static void setUserInteger(int64_t value, const QString& name);
  static int64_t integerForUserKey(const QString& name);
  static void setUserBool(bool value, const QString& name);
  static bool boolForUserKey(const QString& name);
  static void removeObjectForUserKey(const QString& name);

  /// The key with the system's version behind it; null for an empty key.
  static QString suffixVersionKey(const QString& key);
  static void clearUserConfig();
};
