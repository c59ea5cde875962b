#include "sdk/openplatform/common/MwApiTool.h"

#include "base/Digest.h"
#include "base/Log.h"
#include "base/RandomSource.h"
#include "base/Text.h"
#include "platform/foundation/Bundle.h"
#include "platform/foundation/DeviceFacts.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/foundation/records/Json.h"
#include "platform/ui/pages/Alert.h"

using platform::Bundle;

namespace {

QVariantList urlTypes() {
  return Bundle::main()->value("CFBundleURLTypes").toList();
}

QStringList schemesOf(const QVariant& urlType) {
  return urlType.toMap().value("CFBundleURLSchemes").toStringList();
}

}  // namespace

openplatform::Fields MwApiTool::SDKInfo() {
  const auto device = platform::DeviceFacts::current();
  return {{"sdkv", kSDKInfoSDKVersion},
          {"sdkp", "i"},
          {"status_os", device.systemVersion},
          {"status_machine", device.model.isEmpty() ? "i386" : device.model},
          {"status_version", device.systemVersion.section('.', 0, 0)}};
}

QString MwApiTool::getAppDisplayName() {
  const QString name = Bundle::main()->text("CFBundleDisplayName");
  return name.isNull() ? Bundle::main()->text("CFBundleName") : name;
}

bool MwApiTool::isRegistSchemeInfoPlistFile(const QString& scheme) {
  return std::ranges::any_of(
      urlTypes(), [&](const QVariant& type) { return schemesOf(type).contains(scheme); });
}

QStringList MwApiTool::schemesOfUrlType(const QString& name) {
  for (const QVariant& type : urlTypes()) {
    if (type.toMap().value("CFBundleURLName") == name) return schemesOf(type);
  }
  return {};
}

QString MwApiTool::encryAccessToken(const QString& token, const QString& key) {
  if (key.isEmpty()) return {};
  QString hex;
  for (qsizetype i = 0; i < token.size(); ++i) {
    hex += QString::asprintf("%02x", token[i].unicode() ^ key[i % key.size()].unicode());
  }
  return hex;
}

QString MwApiTool::decodeAccessToken(const QString& hex, const QString& key) {
  if (key.isEmpty()) return {};
  const QByteArray bytes = dataFromHex16String(hex);
  QString token;
  for (qsizetype i = 0; i < bytes.size(); ++i) {
    token += QLatin1Char(static_cast<char>(bytes[i] ^ key[i % key.size()].toLatin1()));
  }
  return token;
}

QString MwApiTool::random16Str() {
  return QString::fromStdString(base::toHex(base::random().bytes(8)));
}

QString MwApiTool::md5(const QString& text) {
  return QString::fromStdString(base::toHex(base::md5(text.toStdString())));
}

QByteArray MwApiTool::dataFromHex16String(QString text) {
  const auto bytes = base::fromHex(text.remove(' ').toStdString());
  return bytes ? QByteArray::fromStdString(*bytes) : QByteArray();
}

QString MwApiTool::scriptLiteral(const QVariant& value) {
  // JSON allows these two line ends inside a string; older script engines do not.
  return QString::fromUtf8(platform::toJson(QJsonValue::fromVariant(value)))
      .replace(QChar::LineSeparator, "\\u2028")
      .replace(QChar::ParagraphSeparator, "\\u2029");
}

void MwApiTool::assertMainThread() {
  if (platform::isMainThread()) return;
  base::logError("OpenPlatform", "MarvaneOpenApi must be called at main thread");
  std::abort();
}

void MwApiTool::showAlert(const QString& title, const QString& message, const QString& button) {
  const auto alert = ui::Alert::make(title, message);
  alert->addCancel(button);
  alert->show();
}
