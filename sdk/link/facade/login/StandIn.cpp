// Lets the facade link until the password login's driver stands; goes with its arrival.

#include "sdk/link/facade/login/QelAuthexManagerImpl.h"
#include "sdk/link/facade/login/QelMigrationManager.h"

using A = QelAuthexManagerImpl;
using Delegate = std::shared_ptr<QelLoginResultDelegate>;
constexpr int kNone = QelErrorCode::NoCollaborator;

// clang-format off
void QelMigrationManager::migrateOldDataToResourceManager() {}
void QelMigrationManager::reverseMigrate() {}
std::shared_ptr<A> A::make(std::shared_ptr<QelUniversalSDK> s, int32_t a) { return std::make_shared<A>(s, a); }
A::QelAuthexManagerImpl(std::shared_ptr<QelUniversalSDK> s, int32_t) : QelBaseLoginManager(s) {}
std::shared_ptr<AuthexSdk_v2> A::getAuthexSdk() { return nullptr; }
int A::loginWithInfo(const QelLoginDictionary&, Delegate) { return kNone; }
int A::submitVerifyCode(const QString&) { return kNone; }
void A::refreshVerifyCode() {}
int A::autoLoginWithAccount(const QString&) { return kNone; }
void A::resetLogin() {}
QVariant A::getLoginInfo(QelLoginInfoType) const { return {}; }
QelLoginState A::getUserLoginState(const QString&) const { return {}; }
void A::clearLoginInfo(const QString&) {}
int A::refreshAuthexSig(uint32_t) { return kNone; }
bool A::isSigValid(uint32_t, const QString&) const { return false; }
QString A::lastLoginUser() const { return {}; }
void A::setFaceImgType(uint16_t) {}
bool A::addSKeyDomain(const QString&) { return false; }
QList<std::shared_ptr<NewQelMemSig>> A::getSKeyByDomain(const QString&) const { return {}; }
bool A::canQuickLogin() const { return false; }
int A::quickLogin(QuickLoginBlock, uint32_t, uint32_t, const QString&, const QString&, double, const QString&) { return kNone; }
bool A::canQuickLoginWithScheme(const QString&) const { return false; }
bool A::quickLoginWithScheme(const QString&, int32_t) { return false; }
int A::quickLoginWithAPP(const QelLoginDictionary&, Delegate) { return kNone; }
QString A::getQuickLoginAdUrl(const QString&, const QString&) const { return {}; }
// clang-format on
