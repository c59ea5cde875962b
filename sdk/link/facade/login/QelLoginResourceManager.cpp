#include "sdk/link/facade/login/QelLoginResourceManager.h"

#include "base/Process.h"
#include "sdk/link/facade/phone/QelKeychainUserPass.h"

namespace {

constexpr const char* KeyChainAccessKey = "QelLoginResourceManagerKeyChainAccessKey";

QString keyOf(QelLoginType type) {
  return QString::number(static_cast<int>(type));
}

void editMap(QVariantMap& content, const QString& key, const auto& change) {
  QVariantMap map = content.value(key).toMap();
  change(map);
  content[key] = map;
}

}  // namespace

const std::shared_ptr<QelLoginResourceManager>& QelLoginResourceManager::sharedInstance() {
  return base::shared<QelLoginResourceManager>();
}

bool QelLoginResourceManager::load() {
  if (isLoaded_) return true;
  const std::optional<QVariant> stored = QelKeychainUserPass::tryLoad(KeyChainAccessKey);
  if (!stored) return false;
  content_ = stored->toMap();
  for (const Edit& change : std::exchange(earlyEdits_, {})) change(content_);
  isLoaded_ = true;
  return true;
}

bool QelLoginResourceManager::isLoaded() {
  const std::lock_guard lock(mutex_);
  return load();
}

void QelLoginResourceManager::edit(Edit change) {
  const std::lock_guard lock(mutex_);
  if (!load()) earlyEdits_.push_back(change);
  change(content_);
}

QVariant QelLoginResourceManager::objectForKey(const QString& key) {
  const std::lock_guard lock(mutex_);
  load();
  return content_.value(key);
}

void QelLoginResourceManager::setObject(const QVariant& object, const QString& key) {
  edit([=](QVariantMap& content) { content[key] = object; });
}

void QelLoginResourceManager::setMapEntry(const QString& key, const QString& name,
                                          const QVariant& value) {
  edit([=](QVariantMap& content) {
    editMap(content, key, [&](QVariantMap& map) { map[name] = value; });
  });
}

QMap<QString, QelLoginDictionary> QelLoginResourceManager::getUserLoginResource(QelLoginType type) {
  const QVariantMap accounts = objectForKey(keyOf(type)).toMap();
  QMap<QString, QelLoginDictionary> resources;
  for (auto account = accounts.begin(); account != accounts.end(); ++account) {
    resources[account.key()] = account->value<QelLoginDictionary>();
  }
  return resources;
}

QelLoginDictionary QelLoginResourceManager::getUserLoginResource(QelLoginType type,
                                                                 const QString& loginId) {
  return objectForKey(keyOf(type)).toMap().value(loginId).value<QelLoginDictionary>();
}

void QelLoginResourceManager::setUserLoginResource(QelLoginType type, const QString& loginId,
                                                   const QelLoginDictionary& resource) {
  edit([=](QVariantMap& content) {
    editMap(content, keyOf(type), [&](QVariantMap& accounts) {
      auto merged = accounts.value(loginId).value<QelLoginDictionary>();
      merged.insert(resource);
      accounts[loginId] = QVariant::fromValue(merged);
    });
  });
}

void QelLoginResourceManager::removeUserLoginResource(QelLoginType type, const QString& loginId) {
  edit([=](QVariantMap& content) {
    editMap(content, keyOf(type), [&](QVariantMap& accounts) { accounts.remove(loginId); });
  });
}

bool QelLoginResourceManager::synchronizeToKeychain() {
  const std::lock_guard lock(mutex_);
  return load() && QelKeychainUserPass::save(KeyChainAccessKey, content_);
}

bool QelLoginResourceManager::clearAllLoginResource() {
  edit([](QVariantMap& content) { content.clear(); });
  return synchronizeToKeychain();
}
