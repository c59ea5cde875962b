#include "sdk/login/facade/quick/QuickLoginLink.h"

#include <QStringList>

#include "platform/foundation/text/Query.h"
#include "platform/foundation/text/Text.h"
#include "sdk/login/store/device/AuthexPlatformInfo.h"

namespace QuickLoginLink {
namespace {

/// Base64 stands as it is, but for its padding: a bare "=" would end the value.
QString escaped(const QString& value) {
  return platform::percentEncoded(value, "+/");
}

}  // namespace

QString providerScheme(int app) {
  return QStringList{"authexmkx", "authexgabblo", "authextovra"}.value(app - 1);
}

bool isAppScheme(const QString& scheme) {
  return platform::matches(scheme, R"(\A[A-Za-z][A-Za-z0-9+.\-]*\z)") &&
         !QStringList{"http", "https", "file"}.contains(scheme, Qt::CaseInsensitive);
}

QMap<QString, QString> parameters(const platform::Url& link) {
  return platform::parseQuery(link.parameters(),
                              {platform::QueryRules::SecondEquals::endsValue, true, true});
}

platform::Url request(const QString& providerScheme, const QString& ownScheme, uint32_t appid,
                      uint32_t subAppid, const QString& publicKey) {
  const LoginDevice& device = AuthexPlatformInfo::shared()->device;
  return platform::Url(
      QStringLiteral(
          "%1://QLogin/%2/path;appid=%3&subappid=%4&scheme=%2&key=%5&ssover=%6&appver=%7")
          .arg(providerScheme, ownScheme, QString::number(appid), QString::number(subAppid),
               escaped(publicKey), QString::number(LoginDevice::authexBigVer),
               escaped(device.appBundleShortVersionString)));
}

platform::Url answer(const QString& scheme, QuickType type, const QByteArray& encryptedPackage) {
  return platform::Url(
      QStringLiteral("%1://localhost/path;action=1&result=0&quicktype=%2&data=%3")
          .arg(scheme, QString::number(type), escaped(encryptedPackage.toBase64())));
}

platform::Url cancellation(const QString& scheme) {
  return platform::Url(scheme + "://localhost/path;action=2");
}

}  // namespace QuickLoginLink
