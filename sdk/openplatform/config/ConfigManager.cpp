#include "sdk/openplatform/config/ConfigManager.h"

#include "base/Clock.h"
#include "base/Log.h"
#include "base/Process.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/records/PropertyList.h"
#include "sdk/openplatform/common/Endpoints.h"
#include "sdk/openplatform/http/APIBase.h"

namespace openplatform {
namespace {

using platform::PropertyList;

constexpr auto kReportsKey = "DataReportEnable";
constexpr auto kStampKey = "ConfigTimeStamp";
constexpr auto kHoursKey = "ConfigTimeFrequency";
constexpr auto kWebShareKey = "SDKWebViewKXShare";

struct Setting {
  const char* key;
  QVariant byDefault;
  /// The member of the policy answer that changes it.
  const char* policyKey = nullptr;
};

const Setting kSettings[] = {
    {kReportsKey, true, "Common_ta_enable"},
    {"SafariEnable", true},
    {"WebViewEnable", true},
    {kStampKey, 0.0},
    {kHoursKey, 24.0, "Common_frequency"},
    {"CommonSSo", 1, "Common_SSO"},
    {"CommonSSoTovraVersion", "3.5.0", "Common_SSO_TovraVersion"},
    {"CommonSSOTovraSchema", "mkx", "Common_SSO_TovraSchema"},
    {kWebShareKey, 0},
};

QString filePath() {
  return platform::documentsFolder() + "/MWSdkConfig.plist";
}

bool isText(const QVariant& value) {
  return value.typeId() == QMetaType::QString;
}

bool isAccepted(const APIResponse& response) {
  return response.retCode == 0 && response.serverCode().value_or(0) == 0;
}

}  // namespace

ConfigManager& ConfigManager::GetInstance() {
  return *base::shared<ConfigManager>();
}

ConfigManager::ConfigManager() {
  const auto file = platform::files::read(filePath());
  const QVariant stored = file ? PropertyList::read(*file) : QVariant();
  if (stored.typeId() == QMetaType::QVariantMap) {
    config_ = stored.toMap();
  } else {
    for (const Setting& setting : kSettings) config_[setting.key] = setting.byDefault;
  }
}

bool ConfigManager::isDataReportEnable() const {
  return config_.value(kReportsKey).toBool();
}

ConfigManager::WebShare ConfigManager::getServerSDKWebKXShare() const {
  return static_cast<WebShare>(config_.value(kWebShareKey).toInt());
}

void ConfigManager::updateServerSDKWebKXShare(WebShare decision) {
  if (decision == getServerSDKWebKXShare()) return;
  config_[kWebShareKey] = static_cast<int>(decision);
  saveLocalConfig();
}

bool ConfigManager::usesWebSharePage() const {
  const WebShare server = getServerSDKWebKXShare();
  return server == WebShare::undecided ? sdkWebViewConfigEnable : server == WebShare::allowed;
}

void ConfigManager::requestConfig() {
  policyCall_ = APIBase::start({.url = address(Service::policy, "/kxsarvoopen/openapi/policy_conf"),
                                .params = {{"client_id", appid}},
                                .credentials = {.appId = appid}},
                               weakly([this](const APIResponse& response) {
                                 if (isAccepted(response)) takePolicy(response.jsonResponse);
                               }));
}

void ConfigManager::requestSDKWebViewConfig() {
  shareLimitCall_ =
      APIBase::start({.url = address(Service::share, "/cgi-bin/mwconn_share/check_app_limit.cgi"),
                      .params = {{"appid", appid}},
                      .credentials = {.appId = appid},
                      .needTriedCounts = APIBase::kMostAttempts},
                     weakly([this](const APIResponse& response) {
                       if (isAccepted(response)) takeShareLimit(response.jsonResponse);
                     }));
}

void ConfigManager::updateConfig() {
  const double age =
      static_cast<double>(base::clock().wallSeconds()) - config_.value(kStampKey).toDouble();
  // Below zero, the clock has been set back since.
  if (age >= 0 && age <= config_.value(kHoursKey).toDouble() * 3600) return;
  requestConfig();
  requestSDKWebViewConfig();
}

void ConfigManager::takePolicy(const QVariantMap& answer) {
  bool changed = false;
  for (const Setting& setting : kSettings) {
    if (!setting.policyKey) continue;
    const QVariant value = answer.value(setting.policyKey);
    if (!(isText(setting.byDefault) ? isText(value) : platform::isNumber(value))) continue;
    config_[setting.key] = value;
    changed = true;
  }
  if (changed) saveLocalConfig();
}

void ConfigManager::takeShareLimit(const QVariantMap& answer) {
  const QVariant subcode = answer.value("subcode");
  if (!platform::isNumber(subcode)) return;
  config_[kWebShareKey] = static_cast<int>(subcode == 0 ? WebShare::allowed : WebShare::forbidden);
  saveLocalConfig();
}

void ConfigManager::saveLocalConfig() {
  config_[kStampKey] = static_cast<double>(base::clock().wallSeconds());
  const QByteArray file = PropertyList::write(config_, PropertyList::Form::xml);
  if (file.isNull() || !platform::files::replace(filePath(), file)) {
    base::logWarning("OpenPlatform", "the settings cannot be saved");
  }
}

}  // namespace openplatform
