#include "app/services/account/ZVConfigManager.h"

#include "app/common/LogModules.h"
#include "app/common/ZVNotification.h"
#include "app/common/files/ZVFileManager.h"
#include "app/common/settings/CloudUserDefaultsUtils.h"
#include "app/common/settings/CommonSources.h"
#include "base/Process.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/UserDefaults.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/foundation/text/Text.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarCloudConfig.h"

namespace {

using Defaults = CloudUserDefaultsUtils;

enum class Scope { global, user };

/// What is stored of a value that the server has sent, or left out. Nullopt keeps the stored one;
/// an invalid value removes it.
using Rule = std::optional<QVariant> (*)(const QVariant& sent);

qlonglong numberOf(const QVariant& sent) {
  return platform::integerValue(sent.toString());
}

std::optional<QVariant> always(const QVariant& sent) {
  return sent;
}

std::optional<QVariant> whenPresent(const QVariant& sent) {
  return sent.isValid() ? std::optional(sent) : std::nullopt;
}

std::optional<QVariant> whenNotEmpty(const QVariant& sent) {
  return sent.toString().isEmpty() ? std::nullopt : std::optional(sent);
}

std::optional<QVariant> asFlag(const QVariant& sent) {
  return numberOf(sent) != 0;
}

std::optional<QVariant> asNumber(const QVariant& sent) {
  return numberOf(sent);
}

std::optional<QVariant> whenPositive(const QVariant& sent) {
  return numberOf(sent) > 0 ? asNumber(sent) : std::nullopt;
}

std::optional<QVariant> asList(const QVariant& sent) {
  return sent.isValid() ? QVariant(sent.toString().split('|')) : QVariant();
}

struct Entry {
  const char* serverKey;
  Rule rule;
  Scope scope;
  const QString& key;
};

const Entry kEntries[] = {
    {"Office_wopi_url", whenNotEmpty, Scope::global, kOfficeWOPIURL},
    {"Office_oauth2_auth_url", whenNotEmpty, Scope::global, kZelvarOauth2CodeURL},
    {"Office_oauth2_token_url", whenNotEmpty, Scope::global, kZelvarOauth2TokenURL},
    {"ClientParam_use_huv", asFlag, Scope::global, kUseHUV},
    {"ClientParam_activity_url", whenNotEmpty, Scope::user, kUserDefaultsAvtivityUrlKey},
    {"VideoPreview_support_ext", whenPresent, Scope::user, kUserDefaultsVideoPreviewSupportFormat},
    {"VideoPreview_full_mode", asNumber, Scope::user, kUserDefaultsVideoPreviewFullMode},
    {"VideoPreview_rate_and_resolution", always, Scope::user, kUserDefaultsVideoCompressParam},
    {"FileSelector_app_white_list", always, Scope::user, kUserDefaultsSelectorWhiteList},
    {"CloudPic_aggregate_distance", whenPositive, Scope::user,
     kUserDefaultsCloudPhotoSectionDistance},
    {"ClientParam_cookie_domain", asList, Scope::user, kUserDefaultsCookieDomain},
    {"ClientParam_activity_url_no_pxsign", always, Scope::user,
     kUserDefaultsActivityUrlNoPxsignKey},
    {"ClientParam_office_edit_support_ext", always, Scope::user,
     kUserDefaultsOfficeSupportEditFormat},
    {"Od_count_per_day", always, Scope::user, kOdCountPerDay},
    {"Upload_flow_per_day", always, Scope::user, kUploadFlowPerDay},
    {"Push_clear", whenPresent, Scope::global, kUserDefaultsCleanPushInfo},
    {"Push_unbaked", whenPresent, Scope::global, kUserDefaultsUnbackupPushInfo},
    {"Push_activation", whenPresent, Scope::user, kUserDefaultsUnbackupPushAwakeTime},
    {"Push_baked", whenPresent, Scope::user, kUserDefaultsBackupOkMergePush},
    {"ClientParam_errcode_tip", whenPresent, Scope::global, kClientParamERRCodeTip},
    {"ClientParam_advertise", whenPresent, Scope::global, kAdvertiseInfo},
};

QVariantMap previewEntries(const QVariantMap& sent) {
  QVariantMap entries;
  for (auto entry = sent.begin(); entry != sent.end(); ++entry) {
    if (entry.key().contains("FilePreview")) entries.insert(entry.key(), *entry);
  }
  return entries;
}

/// "zip,100|rar,50" as sizes under their keys.
QVariantMap archiveLimits(const QString& sent) {
  const QHash<QString, QString> keys{{"zip", kUserDefaultsZipCloudDecompressMaxSize},
                                     {"rar", kUserDefaultsRarCloudDecompressMaxSize},
                                     {"7z", kUserDefaults7zCloudDecompressMaxSize}};
  QVariantMap limits;
  for (const QString& part : sent.split('|')) {
    const QStringList pieces = part.split(',');
    if (pieces.size() < 2) continue;
    if (keys.contains(pieces[0])) limits.insert(keys[pieces[0]], pieces[1]);
    platform::logDebug(kModuleProtocol,
                       "cloudDecompressSupport key:" + pieces[0] + ", val:" + pieces[1]);
  }
  return limits;
}

/// The changes of the user defaults that a configuration makes.
QVariantMap storedForm(const ZelvarCloudConfig& config, int64_t uin) {
  const QVariantMap sent = config.keyValueInfo();
  QVariantMap changes;
  QVariantMap ofUser = archiveLimits(sent.value("CloudDecompress_support_ext").toString());
  ofUser.insert(kUserDefaultsHideActivityKey, config.hide_activity());
  ofUser.insert(kUserDefaultsFilePreviewConfigDict, previewEntries(sent));
  if (config.previewMinFileSize() >= 0) {
    ofUser.insert(kUserDefaultsPreviewMinFileSize, qlonglong{config.previewMinFileSize()});
  }
  for (const Entry& entry : kEntries) {
    const std::optional<QVariant> value = entry.rule(sent.value(entry.serverKey));
    if (value) (entry.scope == Scope::user ? ofUser : changes).insert(entry.key, *value);
  }
  for (auto entry = ofUser.cbegin(); entry != ofUser.cend(); ++entry) {
    changes.insert(Defaults::getUserCfgKey(entry.key(), uin), *entry);
  }
  return changes;
}

}  // namespace

const std::shared_ptr<ZVConfigManager>& ZVConfigManager::sharedInstance() {
  return base::shared<ZVConfigManager>();
}

void ZVConfigManager::willLogin() {
  requestServerConfig();
}

void ZVConfigManager::willLogout() {
  retry_.end();
  unsetupCookie();
}

void ZVConfigManager::requestServerConfig() {
  // Stored for the user who asked, whoever is signed in when the answer comes.
  base::shared<ZelvarSDK>()->fetchCloudConfig(
      [weak = weak_from_this(), uin = CommonSources::currentUin()](
          const ZelvarCloudConfigPtr& config, const platform::Error& error) {
        const bool hasFailed = error || !config;
        (hasFailed ? platform::Queue::main() : platform::Queue::global()).async([=] {
          const auto self = weak.lock();
          if (!self) return;
          if (!hasFailed) return self->apply(config, uin);
          self->retry_.later([self = self.get()] { self->requestServerConfig(); });
        });
      });
}

void ZVConfigManager::apply(const ZelvarCloudConfigPtr& config, int64_t uin) {
  setCloudConfig(config);
  platform::UserDefaults::standard()->setAll(storedForm(*config, uin));
  if (uin != CommonSources::currentUin()) return;
  setupCookies();
  ZVNotification::postNotificationName(
      kUserDefaultsHideActivityKey, {},
      QVariantMap{{kUserDefaultsHideActivityKey, config->hide_activity()}});
  ZVNotification::postNotificationName(kZVCloudConfigDidChangeNotification, config);
}

ZelvarCloudConfigPtr ZVConfigManager::cloudConfig() {
  if (const ZelvarCloudConfigPtr held = cloudConfig_.get()) return held;
  const auto stored = ZVFileManager::cloudConfig<ZelvarCloudConfig>();
  if (stored) cloudConfig_.set(stored);
  return stored;
}

void ZVConfigManager::setCloudConfig(const ZelvarCloudConfigPtr& config) {
  if (cloudConfig_.set(config) != config && config) ZVFileManager::storageCloudConfig(config);
}

QString ZVConfigManager::globalText(const QString& key) {
  return Defaults::objectForKey(key).toString();
}

QString ZVConfigManager::userText(const QString& key) {
  return Defaults::objectForUserKey(key).toString();
}

int64_t ZVConfigManager::userNumber(const QString& key) {
  return Defaults::integerForUserKey(key);
}

bool ZVConfigManager::isUseHUV() const {
  return Defaults::boolForKey(kUseHUV);
}

QVariantMap ZVConfigManager::filePreviewConfigDict() const {
  return Defaults::objectForUserKey(kUserDefaultsFilePreviewConfigDict).toMap();
}

QStringList ZVConfigManager::cookieDomain() const {
  return Defaults::objectForUserKey(kUserDefaultsCookieDomain).toStringList();
}

QString ZVConfigManager::uploadFlowPerDay_current() const {
  const QString limits = userText(kUploadFlowPerDay);
  return limits.isNull() ? "20" : limits.section('|', 0, 0);
}

uint64_t ZVConfigManager::backOkPushMergeTime() const {
  const int64_t minutes = userNumber(kUserDefaultsBackupOkMergePush);
  return 60 * static_cast<uint64_t>(minutes > 0 ? minutes : 60);
}
