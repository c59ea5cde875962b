#include "sdk/link/facade/login/QelLoginProtocol.h"

#include <QDateTime>
#include <QStringList>
#include <algorithm>
#include <array>

#include "platform/foundation/records/Record.h"
#include "platform/foundation/text/Text.h"
#include "sdk/link/core/Util.h"

namespace {

using Key = QelLoginInfoType;

constexpr std::array kNumbers = {Key::LoginType,  Key::LoginState,      Key::TokenGenerateTime,
                                 Key::IsRegister, Key::TokenExpireTime, Key::AccessTokenExpireTime};
constexpr std::array kTexts = {Key::Uin,    Key::Uid,          Key::Account,    Key::OAuthCode,
                               Key::OpenId, Key::RefreshToken, Key::AccessToken};
/// Besides the tickets and their keys.
constexpr std::array kSecrets = {Key::Password,  Key::QuickLoginUrl, Key::OAuthCode,  Key::OpenId,
                                 Key::ExtraData, Key::RefreshToken,  Key::AccessToken};

bool isIn(const auto& keys, Key key) {
  return std::ranges::find(keys, key) != keys.end();
}

bool isSecret(Key key) {
  return isIn(kSecrets, key) || (key >= Key::A2 && key <= Key::B2Key);
}

}  // namespace

QVariant loginValueFromBytes(Key type, const std::string& bytes) {
  if (isIn(kNumbers, type)) return qlonglong{Util::str2Int(bytes)};
  const QByteArray data = QByteArray::fromStdString(bytes);
  if (!isIn(kTexts, type)) return data;
  const QString text = bytes.empty() ? QString("") : platform::textFromUtf8(data);
  return text.isNull() ? QVariant() : text;
}

std::optional<std::string> bytesFromLoginValue(const QVariant& value) {
  switch (value.typeId()) {
    case QMetaType::QString:
    case QMetaType::Double:
      return value.toString().toStdString();
    case QMetaType::QByteArray:
      return value.toByteArray().toStdString();
    case QMetaType::QDateTime:
      return std::to_string(value.toDateTime().toSecsSinceEpoch());
    default:
      if (platform::isNumber(value)) return std::to_string(value.toLongLong());
      return std::nullopt;
  }
}

QString redactedText(const QelLoginDictionary& info) {
  QList<int> keys = info.keys();
  std::sort(keys.begin(), keys.end());
  QStringList entries;
  for (const int key : keys) {
    const QVariant& value = info[key];
    const QString shown =
        isSecret(static_cast<Key>(key))
            ? QString("<%1 bytes>").arg(bytesFromLoginValue(value).value_or("").size())
            : platform::describe(value);
    entries << QString::number(key) + " = " + shown;
  }
  return "{" + entries.join("; ") + "}";
}

QelErrorDictionary convertToDictionary(const QelErrorInfos& error) {
  return {{"sdkcode", error.sdkCode}, {"sdkdesc", QString::fromStdString(error.sdkMsg)},
          {"qelcode", error.qelCode}, {"qeldesc", QString::fromStdString(error.qelMsg)},
          {"bizcode", error.bizCode}, {"bizdesc", QString::fromStdString(error.bizMsg)}};
}
