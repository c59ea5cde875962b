#include "sdk/chatapp/transport/GabbloApiUtil.h"

#include <QRegularExpression>

#include "platform/events/Application.h"
#include "platform/foundation/DeviceFacts.h"
#include "platform/foundation/records/PropertyList.h"
#include "platform/foundation/records/PropertyListForms.h"
#include "platform/foundation/text/Text.h"

using platform::Pasteboard;
using platform::PropertyList;
using platform::Url;

namespace {

/// A record holds up to 10 MB of file data beside its texts and thumbnail, which is more than
/// PropertyList::read() takes.
constexpr qsizetype kLargestContent = 11 << 20;

}  // namespace

QString GabbloApiUtil::getGabbloUrl(const QString& appId, const QString& extraUrl) {
  return appId.isEmpty() ? QString() : "gabblo://app/" + appId + '/' + extraUrl;
}

QString GabbloApiUtil::getAppUrl(const QString& appId) {
  return appId.isEmpty() ? QString() : appId + "://";
}

QString GabbloApiUtil::getAppUrlWithPlatformId(const QString& appId, const QString& otherArgs) {
  if (appId.isEmpty()) return {};
  const QString url = getAppUrl(appId) + "platformId=gabblo";
  return otherArgs.isEmpty() ? url : url + '/' + otherArgs;
}

bool GabbloApiUtil::isAppOpenUrl(const Url& url, const QString& appId) {
  return !appId.isEmpty() && url.text().startsWith(getAppUrl(appId));
}

bool GabbloApiUtil::isAppInstalled(const QString& appId) {
  return platform::Application::shared()->urlOpener().canOpen(Url(getAppUrl(appId)));
}

bool GabbloApiUtil::launchApp(const QString& appId) {
  return platform::Application::shared()->urlOpener().open(Url(getAppUrl(appId)));
}

bool GabbloApiUtil::isGXAppSupportApi() {
  return isAppInstalled("gabblo");
}

QString GabbloApiUtil::getSDKVersion() {
  const QVariant version = dictionaryOn(Pasteboard("gabblo_sdk_infomation")).value("version");
  if (version.isValid()) return version.toString();
  return isGXAppSupportApi() ? "1.0" : "";
}

bool GabbloApiUtil::isiOS7plus() {
  return platform::doubleValue(platform::DeviceFacts::current().systemVersion) > 6.9;
}

bool GabbloApiUtil::is2xScreen() {
  return platform::DeviceFacts::current().screenScale == 2;
}

QVariant GabbloApiUtil::propertyListOn(const Pasteboard& board) {
  const QByteArray bytes = board.data(kContentType);
  const bool isReadable = bytes.startsWith("bplist") && bytes.size() <= kLargestContent;
  return isReadable ? platform::readBinaryPropertyList(bytes) : QVariant();
}

QVariantMap GabbloApiUtil::dictionaryOn(const Pasteboard& board) {
  return propertyListOn(board).toMap();
}

bool GabbloApiUtil::putDictionary(const Pasteboard& board, const QVariantMap& dictionary) {
  const QByteArray bytes = PropertyList::write(dictionary);
  return !bytes.isNull() && board.setData(kContentType, bytes);
}

QString GabbloApiUtil::EncodeBase64(const QByteArray& bytes) {
  return bytes.isEmpty() ? QString() : QString::fromLatin1(bytes.toBase64());
}

QByteArray GabbloApiUtil::DecodeBase64(const QString& text) {
  static const QRegularExpression kForeign("[^A-Za-z0-9+/]");
  QString groups = QString::fromLatin1(text.toUtf8());
  groups.truncate(groups.size() / 4 * 4);
  QByteArray bytes = QByteArray::fromBase64(groups.replace(kForeign, "A").toLatin1());
  for (QStringView rest = text; rest.endsWith('='); rest.chop(1)) bytes.chop(1);
  return bytes.isEmpty() ? QByteArray() : bytes;
}

QString gxApi_stringByEscapingForURLArgument(const QString& text) {
  return platform::percentEncoded(text);
}

QString gxApi_stringByEscapingForURLArgumentOnly(const QString& text) {
  return platform::percentEncoded(text, ";/?:@=&$+!*'(),%");
}

QString gxApi_stringByUnescapingFromURLArgument(QString text) {
  return platform::percentDecoded(text.replace('+', ' '));
}

QString gxApi_stringByEncodeByJsonAndUrlEncode(QString text) {
  return gxApi_stringByUnescapingFromURLArgument(text.replace("\\X", "%", Qt::CaseInsensitive));
}
