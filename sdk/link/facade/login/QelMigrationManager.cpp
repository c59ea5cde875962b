#include "sdk/link/facade/login/QelMigrationManager.h"

#include <span>

#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/records/Archive.h"
#include "sdk/link/facade/login/QelLoginResourceManager.h"
#include "sdk/link/facade/phone/NewQelCryptUtil.h"
#include "sdk/link/wire/QelLog.h"

namespace {

namespace files = platform::files;
using Key = QelLoginInfoType;
using OldResource = QHash<int, QVariant>;
using Accounts = QMap<QString, QelLoginDictionary>;

struct OldKey {
  int old;
  Key now;
};
constexpr OldKey kTicketKeys[] = {{3, Key::B2}, {4, Key::B2Key}};
constexpr OldKey kOAuthKeys[] = {{3, Key::B2},
                                 {4, Key::B2Key},
                                 {2, Key::IsRegister},
                                 {5, Key::OpenId},
                                 {6, Key::RefreshToken},
                                 {7, Key::TokenExpireTime},
                                 {8, Key::TokenGenerateTime},
                                 {261, Key::AccessToken},
                                 {262, Key::AccessTokenExpireTime}};

/// Where the old file keeps the accounts of one kind.
struct Sections {
  const char* resources;
  const char* states;
  std::span<const OldKey> keys;
};
constexpr Sections kAnonymous{"anonymousResInfos", "anonymousLoginRes", kTicketKeys};
constexpr Sections kAuthex{"authexResInfos", "authexLoginRes", kTicketKeys};
constexpr Sections kOAuth{"oauthResInfos", "oauthLoginRes", kOAuthKeys};
constexpr const char* kAccountNames = "authexAccInfos";
/// Under which the anonymous login keeps its account.
constexpr const char* kAnonymousId = "999";
constexpr int kState = loginKey(Key::LoginState);

QelLoginResourceManager& store() {
  return *QelLoginResourceManager::sharedInstance();
}

/// An empty one has no keys that would tell their kind.
bool isOldResource(const QVariant& value) {
  return value.metaType() == QMetaType::fromType<OldResource>() || value == QVariant(QVariantMap());
}

/// Online and Logining stay; everything else is OffLine.
int getLoginState(const QVariant& state) {
  const int number = platform::isNumber(state) ? state.toInt() : 0;
  return number == 1 || number == 2 ? number : 0;
}

std::optional<QVariantMap> readOldData() {
  const QString path = QelMigrationManager::oldDataPath();
  if (!files::exists(path)) {
    qelInfo()("%s does not exist, don't need to migrate", qUtf8Printable(path));
    return std::nullopt;
  }
  const auto archive = qel_TeaDecryptWithCommonCryptKey(files::read(path).value_or(QByteArray()));
  const QVariant old = archive ? platform::Archive::read<>(*archive) : QVariant();
  if (old.typeId() != QMetaType::QVariantMap) {
    qelInfo()("read old data from %s fail, %s", qUtf8Printable(path),
              archive ? "damaged" : "not decrypted");
    return std::nullopt;
  }
  qelInfo()("read old data from %s succ, oldLoginResource.count:%lld", qUtf8Printable(path),
            old.toMap().size());
  return old.toMap();
}

QelLoginDictionary resourceOf(const QVariant& entry, const QVariant& state,
                              std::span<const OldKey> keys) {
  const auto old = entry.value<OldResource>();
  QelLoginDictionary resource{{kState, getLoginState(state)}};
  for (const OldKey& key : keys) {
    if (old.contains(key.old)) resource[loginKey(key.now)] = old[key.old];
  }
  return resource;
}

void migrateAccounts(const QVariantMap& old, const Sections& sections, QelLoginType type) {
  const QVariantMap entries = old[sections.resources].toMap();
  const QVariantMap states = old[sections.states].toMap();
  for (auto entry = entries.begin(); entry != entries.end(); ++entry) {
    if (!isOldResource(*entry)) continue;
    store().setUserLoginResource(type, entry.key(),
                                 resourceOf(*entry, states[entry.key()], sections.keys));
  }
}

void migrateAnonymousLoginData(const QVariantMap& old) {
  const QVariant entry = old[kAnonymous.resources];
  if (!isOldResource(entry)) return;
  // The ticket lies there without its account's id; the states know only that one account.
  const QVariantMap states = old[kAnonymous.states].toMap();
  const QVariant state = states.value(kAnonymousId, states.isEmpty() ? QVariant() : states.first());
  store().setUserLoginResource(QelLoginType::Anonymous, kAnonymousId,
                               resourceOf(entry, state, kAnonymous.keys));
}

void migrateAuthexData(const QVariantMap& old) {
  migrateAccounts(old, kAuthex, QelLoginType::Authex);
  const QVariantMap names = old[kAccountNames].toMap();
  for (auto name = names.begin(); name != names.end(); ++name) {
    store().setMapEntry(QelLoginResourceManager::kNameAccount2Uin, name.key(), *name);
  }
}

void migrateWidLoginData(const QVariantMap& old) {
  const QVariantMap account = old["QelCloudLoginRes"].toMap();
  const QString wid = account["QelCloudWid"].toString();
  if (wid.isEmpty()) return;
  QelLoginDictionary resource{{kState, static_cast<int>(QelLoginState::Online)},
                              {loginKey(Key::Uin), wid}};
  const std::pair<const char*, Key> keys[] = {
      {"QelCloudB2", Key::B2}, {"QelCloudB2Key", Key::B2Key}, {"QelCloudUid", Key::Uid}};
  for (const auto& [name, key] : keys) {
    if (account.contains(name)) resource[loginKey(key)] = account[name];
  }
  store().setUserLoginResource(QelLoginType::WID, wid, resource);
}

void writeAccountsBack(const Accounts& accounts, const Sections& sections, QVariantMap& old) {
  if (accounts.isEmpty()) return;
  QVariantMap entries = old.value(sections.resources).toMap();
  QVariantMap states = old.value(sections.states).toMap();
  for (auto account = accounts.begin(); account != accounts.end(); ++account) {
    auto entry = entries.value(account.key()).value<OldResource>();
    for (const OldKey& key : sections.keys) {
      if (account->contains(loginKey(key.now))) entry[key.old] = account->value(loginKey(key.now));
    }
    entries[account.key()] = QVariant::fromValue(entry);
    if (account->contains(kState)) states[account.key()] = getLoginState(account->value(kState));
  }
  old[sections.resources] = entries;
  old[sections.states] = states;
}

}  // namespace

QString QelMigrationManager::oldDataPath() {
  const QString folder = platform::documentsFolder() + "/LoginConf/";
  if (!files::createFolder(folder)) qelError()("[LoginCacheMgr] create Directory Failed %d", errno);
  return folder + "login_oauth_sig_file";
}

void QelMigrationManager::migrateOldDataToResourceManager() {
  const std::optional<QVariantMap> old = readOldData();
  if (!old) return qelInfo()("old data is nil");
  qelInfo()("old data is %s", qUtf8Printable(old->keys().join(", ")));
  migrateAnonymousLoginData(*old);
  migrateAuthexData(*old);
  migrateAccounts(*old, kOAuth, QelLoginType::KX);
  migrateAccounts(*old, kOAuth, QelLoginType::Gabblo);
  migrateWidLoginData(*old);
  if (!store().synchronizeToKeychain()) return;
  const QString path = oldDataPath();
  const bool isRemoved = files::remove(path);
  qelInfo()("remove %s result %d", qUtf8Printable(path), isRemoved);
}

void QelMigrationManager::reverseMigrate() {
  if (!store().isLoaded()) return;
  QVariantMap old = readOldData().value_or(QVariantMap());

  const Accounts authex = store().getUserLoginResource(QelLoginType::Authex);
  writeAccountsBack(authex, kAuthex, old);
  const QVariant names = store().objectForKey(QelLoginResourceManager::kNameAccount2Uin);
  if (!authex.isEmpty() && names.isValid()) old[kAccountNames] = names;

  Accounts oauth = store().getUserLoginResource(QelLoginType::KX);
  oauth.insert(store().getUserLoginResource(QelLoginType::Gabblo));
  writeAccountsBack(oauth, kOAuth, old);

  const QByteArray archive = platform::Archive::writeKeyed(old);
  const auto bytes = archive.isNull() ? std::nullopt : qel_TeaEncryptWithCommonCryptKey(archive);
  if (!bytes || !files::replace(oldDataPath(), *bytes, base::Durable::machine)) {
    return qelError()("the old login store was not written; the resource store stays");
  }
  store().clearAllLoginResource();
}
