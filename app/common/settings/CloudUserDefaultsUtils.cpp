#include "app/common/settings/CloudUserDefaultsUtils.h"

#include "app/common/settings/CommonSources.h"
#include "platform/foundation/DeviceFacts.h"
#include "platform/foundation/UserDefaults.h"

using platform::UserDefaults;

void CloudUserDefaultsUtils::setObject(const QVariant& object, const QString& key) {
  UserDefaults::standard()->set(key, object);
}
QVariant CloudUserDefaultsUtils::objectForKey(const QString& key) {
  return UserDefaults::standard()->value(key);
}
void CloudUserDefaultsUtils::setInteger(int64_t value, const QString& key) {
  setObject(qlonglong{value}, key);
}
int64_t CloudUserDefaultsUtils::integerForKey(const QString& key) {
  return UserDefaults::standard()->integer(key);
}
void CloudUserDefaultsUtils::setBool(bool value, const QString& key) {
  setObject(value, key);
}
bool CloudUserDefaultsUtils::boolForKey(const QString& key) {
  return UserDefaults::standard()->boolean(key);
}
void CloudUserDefaultsUtils::removeObjectForKey(const QString& key) {
  setObject({}, key);
}

QString CloudUserDefaultsUtils::getUserCfgKey(const QString& name) {
  return getUserCfgKey(name, CommonSources::currentUin());
}

QString CloudUserDefaultsUtils::getUserCfgKey(const QString& name, int64_t uin) {
  return QString::number(uin) + '_' + name;
}
void CloudUserDefaultsUtils::setUserObject(const QVariant& object, const QString& name) {
  setObject(object, getUserCfgKey(name));
}
QVariant CloudUserDefaultsUtils::objectForUserKey(const QString& name) {
  return objectForKey(getUserCfgKey(name));
}
void CloudUserDefaultsUtils::setUserInteger(int64_t value, const QString& name) {
  setInteger(value, getUserCfgKey(name));
}
int64_t CloudUserDefaultsUtils::integerForUserKey(const QString& name) {
  return integerForKey(getUserCfgKey(name));
}
void CloudUserDefaultsUtils::setUserBool(bool value, const QString& name) {
  setBool(value, getUserCfgKey(name));
}
bool CloudUserDefaultsUtils::boolForUserKey(const QString& name) {
  return boolForKey(getUserCfgKey(name));
}
void CloudUserDefaultsUtils::removeObjectForUserKey(const QString& name) {
  removeObjectForKey(getUserCfgKey(name));
}

QString CloudUserDefaultsUtils::suffixVersionKey(const QString& key) {
  return key.isEmpty() ? QString() : key + platform::DeviceFacts::current().systemVersion;
}

void CloudUserDefaultsUtils::clearUserConfig() {
  removeObjectForUserKey("__kCloudAlbumLoadMoreOldFinish__");
}
