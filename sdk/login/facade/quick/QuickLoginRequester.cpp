#include "sdk/login/facade/quick/QuickLoginRequester.h"

#include "base/Process.h"
#include "sdk/login/facade/quick/QuickLoginLink.h"
#include "sdk/login/store/device/AuthexPlatformInfo.h"
#include "sdk/login/store/log/AuthexLog.h"
#include "sdk/login/wire/OpenSSLRSAWrapper.h"
#include "sdk/login/wire/TlvList.h"

namespace {

using Result = AuthexSdk_v2::QuickLoginResult;

constexpr int kKeyBits = 1024;
constexpr qsizetype kBlockSize = kKeyBits / 8;
const QString kRequestOpenKey = QStringLiteral("AuthexQuickLoginOpen");

bool loadKeyPair() {
  const auto& rsa = OpenSSLRSAWrapper::shareInstance();
  if (rsa->bRSAKeyFlag() || rsa->generateRSAKeyPairWithKeySize(kKeyBits)) return true;
  authexError("generateRSAKeyPair failed");
  return false;
}

int quickTypeOf(const QMap<QString, QString>& answer) {
  return answer.value("quicktype", "1").toInt();
}

std::optional<QuickLoginPackage> decrypt(const QMap<QString, QString>& answer) {
  const int type = quickTypeOf(answer);
  authexInfo("QuickLoginType:%d", type);
  if (type != QuickLoginLink::requestersKey && type != QuickLoginLink::deploymentsKey) {
    authexError("Invalid dwType: %d", type);
    return std::nullopt;
  }
  const bool isOwnKey = type == QuickLoginLink::requestersKey;
  if (isOwnKey && !loadKeyPair()) return std::nullopt;
  const QString sharedKey = base::shared<LoginDeployment>()->bytes("login.handover.private");

  const QByteArray cipher = QByteArray::fromBase64(answer.value("data").toLatin1());
  QString text;
  for (qsizetype at = 0; at < cipher.size(); at += kBlockSize) {
    const QByteArray block = cipher.mid(at, kBlockSize);
    text += isOwnKey ? OpenSSLRSAWrapper::shareInstance()->decryptRSAKeyWithType(
                           OpenSSLRSAWrapper::privateKey, block)
                     : OpenSSLRSAWrapper::decryptWithDefaultPrivateKey(sharedKey, block);
  }
  // Raw blocks decrypt under any key: only the strict reading tells a wrong one.
  const auto plain =
      QByteArray::fromBase64Encoding(text.toLatin1(), QByteArray::AbortOnBase64DecodingErrors);
  const auto package = plain ? QuickLoginPackage::decode(*plain) : std::nullopt;
  if (!package) authexError("DecodePkg Error, %s", cipher);
  return package;
}

}  // namespace

platform::Url QuickLoginRequester::makeRequest(uint32_t appid, uint32_t subAppid,
                                               const QString& ownScheme, int useApp) const {
  if (appid == 0 || !QuickLoginLink::isAppScheme(ownScheme)) {
    authexError("param err");
    return {};
  }
  const QString provider = QuickLoginLink::providerScheme(useApp);
  if (provider.isNull()) {
    authexError("Error userApp: %d", useApp);
    return {};
  }
  if (!loadKeyPair()) return {};
  authexInfo("quickLogin, AppId:%u-%u, shema:%@.", appid, subAppid, ownScheme);
  setRequestOpen(true);
  return QuickLoginLink::request(provider, ownScheme, appid, subAppid,
                                 OpenSSLRSAWrapper::shareInstance()->publicKeyBase64());
}

bool QuickLoginRequester::isRequestOpen() const {
  return platform_.config.configObjectForKey(kRequestOpenKey).toBool();
}

void QuickLoginRequester::setRequestOpen(bool isOpen) const {
  if (isOpen != isRequestOpen()) platform_.config.setConfigObject(isOpen, kRequestOpenKey);
}

Result QuickLoginRequester::takeResponse(const platform::Url& answer, bool userAgreed) const {
  const auto values = QuickLoginLink::parameters(answer);
  Result result{.action = values.value("action").toInt()};
  if (result.action != Result::cancelled) result.code = values.value("result").toInt();
  if (result.action == Result::cancelled || result.code != 0) {
    setRequestOpen(false);
    return result;
  }

  result.code = AuthexResult::internalError;
  // Our requests are answered under our own key. Anybody can encrypt for the deployment's.
  const bool isAskedFor = isRequestOpen() && quickTypeOf(values) == QuickLoginLink::requestersKey;
  if (!userAgreed && !isAskedFor) {
    authexError("quickLoginResult failed, nobody has asked for it");
    return result;
  }
  const auto package = decrypt(values);
  const auto uin = package ? store(*package) : std::nullopt;
  if (!uin) return result;
  setRequestOpen(false);
  return {.code = 0, .action = result.action, .uin = *uin};
}

std::optional<uint64_t> QuickLoginRequester::store(const QuickLoginPackage& package) const {
  uint64_t last = 0;
  for (const QuickLoginPackage::Account& account : package.accounts) {
    authexInfo("tlv0x169: %d", account.tickets.size());
    TlvList records;
    if (!Fields::read(account.tickets, records) || !std::in_range<uint32_t>(account.uin)) {
      authexError("DecodePkg(169_inner) Error, %s", account.tickets);
      return std::nullopt;
    }
    const auto uin = static_cast<uint32_t>(account.uin);
    MemSig tgtgt;
    tgtgt.sigName = "TGTGT";
    tgtgt.dwAppid = account.appid;
    tgtgt.sig = records.bytes(0x106);
    tgtgt.sigKey = records.bytes(0x10C);
    if (platform_.savePwdSig(uin, tgtgt, records.bytes(0x16A)).isNull()) return std::nullopt;
    platform_.tickets.change(uin, [](MemUserAppidSig&) {});
    platform_.tickets.writeSigDataTofile();
    platform_.loginUsers.setLastLoginUserAccount(QString::number(uin));
    last = uin;
  }
  if (!package.guid.isEmpty() && package.guid != platform_.guid()) {
    authexInfo("guid is different, need write: %@", package.guid);
    platform_.deviceGuid.replace(package.guid);
  }
  return last;
}
