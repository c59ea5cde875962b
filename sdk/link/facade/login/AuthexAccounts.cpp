#include "sdk/link/facade/login/AuthexAccounts.h"

#include <algorithm>

#include "sdk/link/facade/login/AuthexSDKWrapper.h"
#include "sdk/link/facade/login/QelLoginResourceManager.h"
#include "sdk/link/wire/QelLog.h"
#include "sdk/login/facade/AuthexSdk_v2.h"
#include "sdk/login/store/AuthexConfig.h"
#include "sdk/login/store/tickets/SigType.h"

namespace {

using Key = QelLoginInfoType;

constexpr QelLoginType kType = QelLoginType::Authex;
constexpr uint32_t kLowestUin = 10'000;

std::shared_ptr<NewQelMemSig> NewQelSigFromAuthexSig(const MemSig& given) {
  auto sig = std::make_shared<NewQelMemSig>();
  sig->sigName = given.sigName;
  sig->dwAppid = static_cast<int32_t>(given.dwAppid);
  sig->sig = given.sig;
  sig->sigKey = given.sigKey;
  return sig;
}

}  // namespace

AuthexAccounts::AuthexAccounts(const AuthexSDKWrapper& wrapper)
    : sdk_(wrapper.authexSDK()),
      serviceAppid_(wrapper.serviceAppid()),
      store_(QelLoginResourceManager::sharedInstance()) {}

bool AuthexAccounts::isNameAccount(const QString& account) {
  return !account.isNull() && (isPlatNameAccount(account) || account.trimmed().size() < 5);
}

QString AuthexAccounts::getUidByAccount(const QString& account) const {
  if (!isNameAccount(account)) return account.trimmed();
  const QVariant names = store_->objectForKey(QelLoginResourceManager::kNameAccount2Uin);
  return names.toMap().value(account).toString();
}

QVariant AuthexAccounts::value(const QString& uid, Key type) const {
  if (uid.isEmpty()) return {};
  switch (type) {
    case Key::Uin:
    case Key::Uid:
      return uid;
    case Key::UserInfo:
      return QVariant::fromValue<platform::RecordPtr>(userInfo(uid));
    case Key::A2:
      return ticket(uid, SigType::tgt);
    case Key::St:
    case Key::StKey:
      return ticket(uid, SigType::st, type == Key::StKey);
    case Key::SKey:
      return ticket(uid, SigType::sKey);
    case Key::VKey:
      return ticket(uid, SigType::vKey);
    case Key::StWeb:
      return ticket(uid, SigType::stWeb);
    case Key::B2:
    case Key::B2Key:
      return store_->getUserLoginResource(kType, uid).value(loginKey(type));
    default:
      return {};
  }
}

QVariant AuthexAccounts::ticket(const QString& uid, uint32_t sigType, bool getSigKey) const {
  const QList<MemSig> sigs = sdk_->getMemUserSig_v2(uid, serviceAppid_, sigType);
  const auto found = std::ranges::find(sigs, sigTypeToName(sigType), &MemSig::sigName);
  if (found != sigs.end()) return getSigKey ? found->sigKey : found->sig;
  qelError()("getMemSig error: no sig, sigArray:%lld others, type:%u", sigs.size(), sigType);
  return {};
}

std::shared_ptr<QelAuthexUserInfo> AuthexAccounts::userInfo(const QString& uid) const {
  const AuthexUserInfo given = sdk_->getBasicUserInfo_v2(uid).value_or(AuthexUserInfo());
  auto info = std::make_shared<QelAuthexUserInfo>();
  info->dwUserUin = given.dwUserUin;
  info->sUserMainAccount = given.sUserMainAccount;
  info->wFaceId = given.wFaceId;
  info->cAge = given.cAge;
  info->cGender = given.cGender;
  info->sNickName = given.sNickName;
  info->sFaceUrl = given.sFaceUrl;
  info->quickLoginData = given.quickLoginData;
  return info;
}

bool AuthexAccounts::isSigValid(uint32_t sigType, const QString& account) const {
  return sdk_->checkLocalSigValid_v2(account, serviceAppid_, sigType);
}

QelLoginState AuthexAccounts::storedState(const QString& uid) const {
  const QVariant state = store_->getUserLoginResource(kType, uid).value(loginKey(Key::LoginState));
  return static_cast<QelLoginState>(state.toInt());
}

QList<std::shared_ptr<NewQelMemSig>> AuthexAccounts::webKeys(const QString& uid,
                                                             const QString& domain) const {
  QList<std::shared_ptr<NewQelMemSig>> keys;
  if (uid.isEmpty()) return keys;
  for (const MemSig& key : sdk_->getMemSKeySig_v2(uid, {domain})) {
    keys << NewQelSigFromAuthexSig(key);
  }
  return keys;
}

QVariantMap AuthexAccounts::allTickets(uint32_t sigBitmap) const {
  QVariantMap all;
  for (const QString& account : sdk_->loginUserHistory()) {
    const uint32_t uin = userInfo(account)->dwUserUin;
    if (uin < kLowestUin) continue;
    const QString uid = QString::number(uin);
    QVariantMap entry{{"uin", uid}, {"account", account}};
    for (const MemSig& sig : sdk_->getMemUserSig_v2(uid, serviceAppid_, sigBitmap)) {
      entry[sig.sigName] = sig.sig;
    }
    all[uid] = entry;
  }
  return all;
}

void AuthexAccounts::storeB2(const QString& account, const QString& uid, const QByteArray& b2,
                             const QByteArray& b2Key) const {
  qelDebug()("storeAuthexResInfo");
  store_->setMapEntry(QelLoginResourceManager::kNameAccount2Uin, account, uid);
  store_->setUserLoginResource(
      kType, uid,
      {{loginKey(Key::B2), b2},
       {loginKey(Key::B2Key), b2Key},
       {loginKey(Key::LoginState), static_cast<int>(QelLoginState::Online)}});
  store_->synchronizeToKeychain();
}

void AuthexAccounts::removeB2(const QString& uid) const {
  store_->removeUserLoginResource(kType, uid);
  store_->synchronizeToKeychain();
}
