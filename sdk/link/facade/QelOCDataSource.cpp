#include "sdk/link/facade/QelOCDataSource.h"

#include "base/RandomSource.h"
#include "platform/events/Application.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/text/Text.h"
#include "sdk/link/core/QelDataSource.h"
#include "sdk/link/facade/login/QelBaseLoginManager.h"
#include "sdk/link/facade/login/QelLoginResourceManager.h"
#include "sdk/link/facade/phone/QelFile.h"
#include "sdk/link/facade/phone/QelKeychainUserPass.h"
#include "sdk/link/facade/phone/QeliOSUtils.h"

namespace {

constexpr int kNotWritten = -1;

QString runMode() {
  using platform::Application;
  return Application::shared()->state() == Application::State::background ? "2" : "1";
}

const std::map<std::string, QString (*)()>& getters() {
  using namespace QELCLOUD_PROTOCAL;
  static const std::map<std::string, QString (*)()> table{
      {KEY_PLATFORM, [] { return QStringLiteral("1"); }},
      {KEY_RUNMODE, runMode},
      {KEY_DEVICEID, QeliOSUtils::GRUDID},
      {KEY_DEVICEINFO, QelDeviceInfo::getDeviceInfo},
      {KEY_HOME_PATH, [] { return QelFile::getParentDir(platform::documentsFolder()); }},
      {KEY_DOCUMENT_PATH, platform::documentsFolder},
      {KEY_CACHE_PATH, platform::cachesFolder},
      {KEY_NETWORK_STATUS, [] { return QString::number(QeliOSUtils::getNetworkType()); }},
      {KEY_APN, [] { return QString::number(QeliOSUtils::getApn()); }},
      {KEY_WIFI_BSSID, QeliOSUtils::fetchWifiBSSID},
      {KEY_UUID, [] { return QString::fromStdString(base::random().uuid()); }}};
  return table;
}

/// Invalid for bytes that are no text.
QVariant textOf(const std::string& bytes) {
  const QString text = platform::textFromUtf8(QByteArray(bytes.data(), qsizetype(bytes.size())));
  return text.isNull() && !bytes.empty() ? QVariant() : QVariant(text.isNull() ? "" : text);
}

QVariant valueOf(const BridgeObject& payload) {
  if (const auto* const number = std::get_if<int>(&payload)) return *number;
  if (const auto* const text = std::get_if<std::string>(&payload)) return textOf(text->c_str());
  return {};
}

std::string coreForm(const QVariant& value) {
  return bytesFromLoginValue(value).value_or("");
}

bool keepsSeveralAccounts(QelLoginType type) {
  return type == QelLoginType::Authex || type == QelLoginType::Gabblo || type == QelLoginType::KX;
}

}  // namespace

QString QelOCDataSource::getDocumentPath() {
  return platform::documentsFolder();
}

int QelOCDataSource::get(std::map<std::string, std::string>& values) {
  for (auto& [key, value] : values) {
    if (const auto getter = getters().find(key); getter != getters().end()) {
      value = getter->second().toStdString();
    } else if (const QVariant kept = QelKeychainUserPass::load(QString::fromStdString(key));
               kept.isValid()) {
      value = coreForm(kept);
    }
  }
  return 0;
}

int QelOCDataSource::save(const std::map<std::string, std::string>& values) {
  int result = 0;
  for (const auto& [key, value] : values) {
    const QByteArray bytes(value.data(), qsizetype(value.size()));
    if (!QelKeychainUserPass::save(QString::fromStdString(key), bytes)) result = kNotWritten;
  }
  return result;
}

int QelOCDataSource::getLoginInfo(QelLoginType type, const std::string& account,
                                  QelLoginInfo& info) {
  const auto stored = QelLoginResourceManager::sharedInstance()->getUserLoginResource(
      type, QString::fromStdString(account));
  // While the login type changes, one type's tickets must not be taken for another's.
  const auto manager = type == QelLoginType::Authex ? loginManager_.get().lock() : nullptr;
  for (auto& [key, bytes] : info) {
    QVariant value = stored.value(loginKey(key));
    if (!value.isValid() && manager) value = manager->getLoginInfo(key);
    bytes = coreForm(value);
  }
  return 0;
}

int QelOCDataSource::getLoginInfo(QelLoginType type,
                                  std::map<std::string, QelLoginInfo>& accounts) {
  const auto stored = QelLoginResourceManager::sharedInstance()->getUserLoginResource(type);
  for (auto account = stored.begin(); account != stored.end(); ++account) {
    QelLoginInfo& info = accounts[account.key().toStdString()];
    for (auto entry = account->begin(); entry != account->end(); ++entry) {
      info[static_cast<QelLoginInfoType>(entry.key())] = coreForm(*entry);
    }
  }
  return 0;
}

int QelOCDataSource::saveLoginInfo(QelLoginType type, const std::string& account,
                                   const QelLoginInfo& info) {
  QelLoginDictionary resource;
  for (const auto& [key, bytes] : info) {
    const QVariant value = loginValueFromBytes(key, bytes);
    if (value.isValid()) resource.insert(loginKey(key), value);
  }
  const auto& store = QelLoginResourceManager::sharedInstance();
  const QString id = QString::fromStdString(account);
  store->setUserLoginResource(type, id, resource);
  if (!keepsSeveralAccounts(type)) {
    for (const QString& other : store->getUserLoginResource(type).keys()) {
      if (other != id) store->removeUserLoginResource(type, other);
    }
  }
  return store->synchronizeToKeychain() ? 0 : kNotWritten;
}

int QelOCDataSource::delLoginInfo(QelLoginType type, const std::string& account) {
  const auto& store = QelLoginResourceManager::sharedInstance();
  store->removeUserLoginResource(type, QString::fromStdString(account));
  return store->synchronizeToKeychain() ? 0 : kNotWritten;
}

void QelOCDataSource::postNotification(const std::string& name, const BridgeObject& payload) {
  const QVariant value = valueOf(payload);
  platform::NotificationCenter::shared()->postLater(
      QString::fromStdString(name), value.isValid() ? std::make_shared<QVariant>(value) : nullptr);
}

void QelOCDataSource::postNotification(const std::string& name,
                                       const std::map<std::string, BridgeObject>& payload) {
  QVariantMap userInfo;
  for (const auto& [key, each] : payload) {
    const QVariant value = valueOf(each);
    if (value.isValid()) userInfo.insert(QString::fromStdString(key), value);
  }
  platform::NotificationCenter::shared()->postLater(QString::fromStdString(name), {}, userInfo);
}
