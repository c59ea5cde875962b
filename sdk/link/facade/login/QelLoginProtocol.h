#pragma once

#include <QByteArray>
#include <QHash>
#include <QString>
#include <QVariant>

#include "sdk/link/core/QelErrorInfos.h"
#include "sdk/link/core/QelLoginTypes.h"

/// The values and delegates through which the app drives a login.

/// Login information under the numbers of QelLoginInfoType: texts, bytes, numbers, flags and dates;
/// under UserInfo a QelAuthexUserInfo, as platform::RecordPtr.
using QelLoginDictionary = QHash<int, QVariant>;

constexpr int loginKey(QelLoginInfoType type) {
  return static_cast<int>(type);
}

/// A value of the core as number, text or bytes, whichever results and the store use for the key.
/// Invalid for a text that is not UTF-8.
QVariant loginValueFromBytes(QelLoginInfoType type, const std::string& bytes);
/// The core's form of a value; nullopt for a kind that login information cannot hold.
std::optional<std::string> bytesFromLoginValue(const QVariant& value);

/// For logs: passwords, codes, tokens, tickets and keys appear as their length.
QString redactedText(const QelLoginDictionary& info);

/// "sdkcode", "sdkdesc", "qelcode", "qeldesc", "bizcode", "bizdesc".
using QelErrorDictionary = QVariantMap;
QelErrorDictionary convertToDictionary(const QelErrorInfos& error);

/// Hears how logins and logouts end. Called on a thread of the SDK: it must only queue work.
class QelLoginResultDelegate {
 public:
  virtual ~QelLoginResultDelegate() = default;
  virtual void loginSucceed(QelLoginType /*type*/, const QelLoginDictionary& /*resInfo*/) {}
  virtual void loginFailed(const QelErrorDictionary& /*error*/,
                           const QelLoginDictionary& /*reqInfo*/) {}
  virtual void logoutSuccess() {}
  virtual void logoutFail(const QelErrorDictionary& /*error*/) {}
};

/// Also hears the prompts of a password login.
class QelAuthexResultDelegate : public QelLoginResultDelegate {
 public:
  virtual void inputPassword() {}
  virtual void needVerifyCode(const QByteArray& /*picture*/, const QString& /*wording*/) {}
};
