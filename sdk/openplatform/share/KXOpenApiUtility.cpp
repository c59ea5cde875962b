#include "sdk/openplatform/share/KXOpenApiUtility.h"

#include <QRegularExpression>

#include "platform/foundation/text/Text.h"
#include "sdk/openplatform/common/Endpoints.h"
#include "sdk/openplatform/common/URLTools.h"
#include "sdk/openplatform/share/KXApiLog.h"

using namespace openplatform;

bool KXOpenApiUtility::openURL(const platform::Url& url) {
  if (open(url.text())) return true;
  // The query holds what is shared.
  KXApiLog("unable to open url:" + url.text().section('?', 0, 0));
  return false;
}

QString KXOpenApiUtility::base64EncodedStringWithUTF8String(const QString& text) {
  if (text.isEmpty()) return text;
  return QString::fromLatin1(text.toUtf8().toBase64());
}

QString KXOpenApiUtility::UTF8StringWithBase64String(const QString& base64) {
  static const QRegularExpression foreign("[^A-Za-z0-9+/=]");
  const QString counted = QString(base64).remove(foreign);
  if (counted.isEmpty() || counted.size() % 4 != 0) return {};
  return platform::textFromUtf8(QByteArray::fromBase64(counted.toLatin1()));
}

QString KXOpenApiUtility::urlStringWithKXUinsArray(const QStringList& uins) {
  QString path = "/getonline?Type=1&";
  for (const QString& uin : uins) path += platform::percentEncoded(uin) + ':';
  return address(Service::presence, path);
}

QMap<QString, bool> KXOpenApiUtility::dictionaryWithReturnString(const QString& answer,
                                                                 const QStringList& uins) {
  constexpr qsizetype kPrefixLength = 10;  // "online[0]="
  const QStringList parts = answer.split(';');
  QMap<QString, bool> online;
  for (qsizetype i = 0; i < std::min(parts.size() - 1, uins.size()); ++i) {
    const QString state = parts[i].mid(kPrefixLength);
    if (state == "0" || state == "1") online[uins[i]] = state == "1";
  }
  return online;
}
