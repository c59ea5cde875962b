#include "sdk/chatapp/analytics/YELKGXOHelper.h"

#include <QCryptographicHash>

#include "base/Process.h"
#include "platform/foundation/Bundle.h"
#include "platform/foundation/DeviceFacts.h"
#include "platform/foundation/Pasteboard.h"
#include "platform/foundation/UserDefaults.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/records/Archive.h"
#include "platform/foundation/records/Json.h"
#include "platform/foundation/text/Dates.h"
#include "platform/foundation/text/Text.h"
#include "platform/keys/Keychain.h"
#include "platform/net/NetworkFacts.h"
#include "sdk/chatapp/analytics/Log.h"
#include "sdk/chatapp/analytics/YELKGXO.h"
#include "sdk/chatapp/analytics/YELKGXOStore.h"

using platform::Bundle;

namespace {

const QString kMidType = QStringLiteral("ykDeviceToken");

QString appVersion() {
  for (const char* const key : {"CFBundleShortVersionString", "CFBundleVersion"}) {
    if (const QString version = Bundle::main()->text(key); !version.isNull()) return version;
  }
  return "unknown";
}

YELKGXOEnv getEnvInfo() {
  const auto device = platform::DeviceFacts::current();
  const QStringList foreignPaths{"/bin/bash", "/Applications/Cydia.app", "/private/var/lib/apt"};
  const QVariant languages = platform::UserDefaults::standard()->value("AppleLanguages");
  const QString identifier = platform::deviceIdentifier();
  return {
      .platform = device.systemName,
      .os_version = device.systemVersion,
      .language = languages.toStringList().value(0, "zh-Hans"),
      .resolution = QString::asprintf("%.fx%.f", device.screenWidth * device.screenScale,
                                      device.screenHeight * device.screenScale),
      .deviceid = identifier,
      .mccmnc = "",
      .timezone = QString::fromLatin1(device.timeZone.id()),
      .app_version = appVersion(),
      .sdk_version = YELKGXO::kVersion,
      .devicename = device.model,
      .modulename = device.isPad ? "iPad" : "iPhone",
      .ifv = platform::doubleValue(device.systemVersion) >= 6 ? identifier.toUpper() : QString(),
      .jailbroken = std::ranges::any_of(foreignPaths, platform::files::exists),
  };
}

}  // namespace

const std::shared_ptr<YELKGXOHelper>& YELKGXOHelper::getInstance() {
  return base::shared<YELKGXOHelper>();
}

YELKGXOHelper::YELKGXOHelper() : env_(getEnvInfo()) {}

std::optional<YELKGXOUser> YELKGXOHelper::getUser() {
  const auto& store = YELKGXOStore::getInstance();
  const QDateTime now = platform::now();
  const auto seconds = static_cast<uint32_t>(now.toSecsSinceEpoch());
  if (!user_) {
    user_ = store->loadUser({.uid = env_.deviceid, .appVer = env_.app_version, .tagTime = seconds});
  }
  if (!user_) return std::nullopt;

  const YELKGXOUser before = *user_;
  const QDate tagDay = now.addSecs(int64_t{before.tagTime} - seconds).date();
  if (now.date() > tagDay) user_->userType = YELKGXOUser::kReturning;
  if (before.appVer != env_.app_version) {
    user_->userType |= YELKGXOUser::kUpgraded;
    user_->appVer = env_.app_version;
  }
  if (user_->userType != before.userType || user_->appVer != before.appVer) {
    user_->tagTime = seconds;
    store->storeUser(*user_);
  }
  return user_;
}

QString YELKGXOHelper::getMacAddress() const {
  // The phone tells no hardware address; its identifier stands in.
  const auto digest = QCryptographicHash::hash(env_.deviceid.toUtf8(), QCryptographicHash::Md5);
  return QString::fromLatin1(digest.left(6).toHex(':').toUpper());
}

QString YELKGXOHelper::fetchSSIDInfo() {
  const auto network = platform::NetworkFacts::current();
  const bool isKnown = network.status == platform::NetworkFacts::wifi && !network.ssid.isEmpty();
  return platform::toJson(QJsonObject{{"ss", isKnown ? network.ssid : "Not Found"},
                                      {"bs", isKnown ? network.bssid : "Not Found"}});
}

bool YELKGXOHelper::checkYELKGXOEnable() const {
  if (isEnabled_) return true;
  yelk::debug("YELKGXO is not enabled , because of the online config");
  return false;
}

QString YELKGXOHelper::getMid() {
  const QString mid = YELKGXOPasteboard::get(kMidType);
  return mid.isEmpty() ? "0" : mid;
}

void YELKGXOHelper::saveMid(const QString& mid) {
  YELKGXOPasteboard::set(kMidType, mid);
}

void YELKGXOPasteboard::set(const QString& type, const QString& value) {
  platform::Pasteboard(getCompanyDomain()).setData(type, value.toUtf8());
}

QString YELKGXOPasteboard::get(const QString& type) {
  const QByteArray bytes = platform::Pasteboard(getCompanyDomain()).data(type);
  return bytes.isNull() ? QString() : platform::textFromUtf8(bytes);
}

QString YELKGXOPasteboard::getCompanyDomain() {
  return Bundle::main()->text("CFBundleIdentifier").section('.', 0, -2);
}

bool YELKGXOKeyChain::save(const QString& key, const QVariant& value) {
  const QByteArray archive = platform::Archive::write(value);
  return !archive.isNull() && platform::Keychain::shared()->replace(key, archive);
}

QVariant YELKGXOKeyChain::load(const QString& key) {
  const QByteArray archive = platform::Keychain::shared()->load(key).bytes;
  return archive.isEmpty() ? QVariant() : platform::Archive::read<>(archive);
}

bool YELKGXOKeyChain::remove(const QString& key) {
  return platform::Keychain::shared()->remove(key);
}
