#include "sdk/chatapp/analytics/YELKGXODataConfigHolder.h"

#include <QJsonDocument>
#include <QVersionNumber>

#include "base/Process.h"
#include "platform/foundation/records/Json.h"
#include "sdk/chatapp/analytics/Log.h"
#include "sdk/chatapp/analytics/YELKGXO.h"
#include "sdk/chatapp/analytics/YELKGXOHelper.h"
#include "sdk/chatapp/analytics/YELKGXOStore.h"

namespace {

constexpr uint32_t kTypes[] = {YELKGXODataConfig::kSdk, YELKGXODataConfig::kApp};

void reportDamage(const QString& text) {
  yelk::debug(text);
  YELKGXO::trackError(text);
}

bool namesThisDevice(const QJsonObject& kill) {
  const YELKGXOEnv& env = YELKGXOHelper::getInstance()->getEnv();
  const auto matches = [&](const char* key, const QString& own) {
    return !own.isNull() && kill[key] == own;
  };
  return matches("sv", env.sdk_version) || matches("md", env.modulename) ||
         matches("av", env.app_version);
}

void applySdkConfig(const QJsonObject& content) {
  const int strategy = content["rs"].toInt();
  const bool hibernates = QVersionNumber::fromString(content["__HIBERNATE__"].toString()) >=
                          QVersionNumber::fromString(YELKGXO::kVersion);
  YELKGXOConfig::change([&](YELKGXOConfig& config) {
    if (strategy > 0) config.reportStrategy = static_cast<YELKGXOStrategy>(strategy);
    if (hibernates) config.statEnable = false;
  });
  if (namesThisDevice(content["__YELKGXO_KILL__"].toObject())) {
    YELKGXOHelper::getInstance()->setYELKGXOEnableFlag(false);
  }
}

}  // namespace

const std::shared_ptr<YELKGXODataConfigHolder>& YELKGXODataConfigHolder::getInstance() {
  return base::shared<YELKGXODataConfigHolder>();
}

void YELKGXODataConfigHolder::setConfig(const YELKGXODataConfig& config) {
  yelk::debug("start set config");
  QJsonParseError error;
  const auto content = QJsonDocument::fromJson(config.content.toUtf8(), &error);
  if (error.error) return reportDamage("Decode response config JSON error :" + error.errorString());
  if (!content.isObject()) {
    return reportDamage("Not NSDictionary for decoded response config object:array");
  }
  if (config.type == YELKGXODataConfig::kSdk) {
    yelk::debug("sdk cfg start " + config.content);
    applySdkConfig(content.object());
  }
  const std::lock_guard lock(mutex_);
  versions_[config.type] = config.version;
  if (config.type == YELKGXODataConfig::kApp) appProperties_ = content.object().toVariantMap();
}

void YELKGXODataConfigHolder::updateOnlineConfig(const QJsonObject& response) {
  if (response.contains("mid")) return;
  for (const uint32_t type : kTypes) {
    const QJsonValue serverForm = response["cfg"][QString::number(type)];
    if (serverForm.isObject()) updateConfig(serverForm.toObject(), type);
  }
}

void YELKGXODataConfigHolder::updateConfig(const QJsonObject& serverForm, uint32_t type) {
  yelk::debug("Start update configuration from YELKGXO's reponse content");
  if (!serverForm["c"].isObject() || !serverForm["v"].isDouble() || !serverForm["m"].isString()) {
    return yelk::debug("[ERROR]Failed to decode config for " + platform::toJson(serverForm));
  }
  const YELKGXODataConfig config{.type = type,
                                 .content = platform::toJson(serverForm["c"]),
                                 .md5 = serverForm["m"].toString(),
                                 .version = static_cast<uint32_t>(serverForm["v"].toInteger())};
  std::unique_lock lock(mutex_);
  const uint32_t held = versions_.value(type);
  lock.unlock();
  if (held >= config.version) {
    return yelk::debug(
        QString("[WARN]Local has version:%1 for config:%2, while remote has version:%3")
            .arg(held)
            .arg(type)
            .arg(config.version));
  }
  setConfig(config);
  YELKGXOStore::getInstance()->storeConfig(config);
}

QVariant YELKGXODataConfigHolder::getAppProperty(const QString& key) const {
  const std::lock_guard lock(mutex_);
  return appProperties_.value(key);
}

QJsonObject YELKGXODataConfigHolder::encode() const {
  const std::lock_guard lock(mutex_);
  QJsonObject held;
  for (const uint32_t type : kTypes) {
    held[QString::number(type)] =
        versions_.contains(type) ? QJsonObject{{"v", qint64(versions_[type])}} : QJsonObject();
  }
  return held;
}
