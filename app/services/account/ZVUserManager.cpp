#include "app/services/account/ZVUserManager.h"

#include "app/common/LogModules.h"
#include "app/common/NotificationNames.h"
#include "app/common/ZVNotification.h"
#include "app/common/files/Coding.h"
#include "app/common/items/CloudItems.h"
#include "app/common/settings/CloudUserDefaultsUtils.h"
#include "app/common/settings/CommonSources.h"
#include "app/common/text/Links.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/services/account/CloudSettingManager.h"
#include "app/services/account/ZVLoginManager.h"
#include "app/services/account/ZelvarContext.h"
#include "base/Clock.h"
#include "base/Process.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/text/Text.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarUser.h"
#include "sdk/cloud/model/ZelvarUserConfig.h"
#include "sdk/link/facade/login/QelAuthexUserInfo.h"

using platform::Error;
using platform::logInfo;
using platform::Queue;

namespace {

constexpr int kMostRetries = 11;
const QString kSeparatePasswordKey = QStringLiteral("USER_DEFAULTS_SEPARATE_PASSWORD");

QString checkedPasswordKey(const QString& uid) {
  return uid + "_USER_SEPARATE_PASSWORD_ISCHECKED";
}

/// The service need not know the name and the picture that came with the login.
void keepWhatIsMissing(ZelvarUser& fresh, const ZelvarUser& held) {
  if (fresh.name().isEmpty()) fresh.setName(held.name());
  if (fresh.logo().isEmpty()) fresh.setLogo(held.logo());
  if (fresh.config()) return;
  fresh.setConfig(held.config());
  fresh.setUserConfigHasBeenUpdated(held.userConfigHasBeenUpdated());
}

}  // namespace

const std::shared_ptr<ZVUserManager>& ZVUserManager::sharedInstance() {
  return base::shared<ZVUserManager>();
}

ZelvarUserPtr ZVUserManager::user() const {
  const std::lock_guard lock(mutex_);
  return user_;
}

void ZVUserManager::setUser(ZelvarUserPtr user) {
  const std::lock_guard lock(mutex_);
  CommonSources::setCurrentUin(user ? user->uin() : 0);
  setCurrentLoginUser(user);
  user_ = std::move(user);
  arrivedMs_ = 0;
}

int64_t ZVUserManager::uin() const {
  const ZelvarUserPtr current = user();
  return current ? current->uin() : 0;
}

bool ZVUserManager::userInfoHasBeenUpdated() const {
  const std::lock_guard lock(mutex_);
  return userInfoHasBeenUpdated_;
}

uint64_t ZVUserManager::session() const {
  const std::lock_guard lock(mutex_);
  return session_;
}

int64_t ZVUserManager::serverTime() const {
  const std::lock_guard lock(mutex_);
  if (!user_ || user_->serverTime() == 0) return base::clock().wallMs();
  return user_->serverTime() + (arrivedMs_ != 0 ? base::clock().monotonicMs() - arrivedMs_ : 0);
}

QString ZVUserManager::userLoginTypeLogo() const {
  switch (ZVLoginManager::sharedInstance()->loginType()) {
    case ZVLoginType::kx:
      return "ic_kx_1";
    case ZVLoginType::gabblo:
      return "ic_gabblo_1";
    default:
      return "img_logo";
  }
}

// ---- From the server.

void ZVUserManager::refreshUserInfoWithCompletion(std::function<void(const Error&)> completion) {
  logInfo(kModuleAccount, "refreshUserInfoWithCompletion");
  const auto apply = platform::onMain([self = shared_from_this(), asked = session(), completion](
                                          const ZelvarUserPtr& fresh, Error error) {
    const int64_t before = self->uin();
    if (!error && !fresh) error = cloudErrorWithCodeDesc(-1);
    if (error) {
      self->retryLater(asked);
    } else if (self->adopt(fresh, asked)) {
      logInfo(kModuleAccount, QStringLiteral("replace user: %1").arg(before));
      ZVNotification::postNotificationName(kZVUserInfoRefreshNotification, {});
    } else {
      error = cloudErrorWithCodeDesc(ZelvarContext::kCancelled);
    }
    if (completion) completion(error);
  });
  base::shared<ZelvarSDK>()->fetchUserInfo(
      [apply](const ZelvarUserPtr& fresh, ZelvarDataFrom source, const Error& error) {
        if (source != ZelvarDataFrom::network && !error) return;
        logInfo(kModuleAccount, QStringLiteral("fetchUserInfo :%1, error :%2")
                                    .arg(fresh ? fresh->uin() : 0)
                                    .arg(describe(error)));
        apply(fresh, error);
      });
}

bool ZVUserManager::adopt(const ZelvarUserPtr& fresh, uint64_t session) {
  const std::lock_guard lock(mutex_);
  if (session != session_) return false;
  if (user_ && user_->uin() == fresh->uin()) keepWhatIsMissing(*fresh, *user_);
  userInfoHasBeenUpdated_ = true;
  user_ = fresh;
  arrivedMs_ = base::clock().monotonicMs();
  setCurrentLoginUser(fresh);
  CommonSources::setCurrentUin(fresh->uin());
  return true;
}

void ZVUserManager::retryLater(uint64_t session) {
  const std::lock_guard lock(mutex_);
  if (session != session_ || userInfoHasBeenUpdated_ || retryCount_ >= kMostRetries) return;
  Queue::main().after(2 * ++retryCount_, [weak = weak_from_this(), session] {
    const auto self = weak.lock();
    if (!self || self->session() != session) return;
    // A login that has failed for lack of the record is over.
    if (ZVLoginManager::sharedInstance()->loginState() != ZVLoginState::loggedIn) return;
    logInfo(kModuleAccount, "try refreshUserInfo");
    self->refreshUserInfoWithCompletion();
  });
}

void ZVUserManager::refreshUserConfigFrom(
    int64_t parts, std::function<void(const ZelvarUserConfigPtr&, bool)> completion) {
  const auto apply = [self = shared_from_this(), asked = session(), parts, completion](
                         const ZelvarUserConfigPtr& config, const Error& error) {
    const ZelvarUserPtr current = self->user();
    const bool success = !error && config && current && self->session() == asked;
    if (success && parts == kAllConfigParts) {
      current->setConfig(config);
      current->setUserConfigHasBeenUpdated(true);
    }
    if (success && (parts & kUploadFlowPart)) {
      const auto& settings = CloudSettingManager::sharedManager();
      settings->setMaxUploadFlowSizePreDay(config->maxUploadFlowSizePreDay());
      settings->setUploadedFlowSizeToday(config->uploadedFlowSizeToday());
    }
    if (completion) completion(success ? config : nullptr, success);
  };
  base::shared<ZelvarSDK>()->fetchUserConfig(parts, platform::onMain(apply));
}

platform::Url ZVUserManager::webURLByAppendingUserState(const QString& url) {
  if (url.isEmpty()) return {};
  QString text = url;
  text.replace("${clientuin}", QString::number(sharedInstance()->uin()));
  const QString key = co_hexString(ZVLoginManager::sharedInstance()->stWebKeyData());
  if (!key.isNull()) text.replace("${clientkey}", key);
  return URLWithUTF8String(text.remove('\n'));
}

// ---- For the login.

bool ZVUserManager::loadCachedUserIfExists(const QString& uid) {
  {
    const std::lock_guard lock(mutex_);
    ++session_;
    userInfoHasBeenUpdated_ = false;
    retryCount_ = 0;
  }
  for (const ZelvarUserPtr& cached : ZVLoginManager::sharedInstance()->loginHistory()) {
    if (cached->uin() != platform::integerValue(uid)) continue;
    setUser(cached);
    logInfo(kModuleAccount, "取到缓存用户 " + uid);
    return true;
  }
  logInfo(kModuleAccount, "没有缓存用户");
  return false;
}

void ZVUserManager::updateUserInfoWithQelInfo(const QelAuthexUserInfo& info) {
  updateProfile(info.sNickName, info.sFaceUrl);
}

void ZVUserManager::updateUserInfoWithGabbloInfo(const QVariantMap& info) {
  updateProfile(info.value("nickname").toString(), info.value("headimgurl").toString());
}

void ZVUserManager::updateProfile(const QString& name, const QString& logo) {
  const ZelvarUserPtr current = user();
  if (current && !name.isEmpty()) current->setName(name);
  if (current && !logo.isEmpty()) current->setLogo(logo);
  ZVNotification::postNotificationName(kZVUserInfoRefreshNotification, {});
}

bool ZVUserManager::isUserCheckedPassword(const QString& uid) const {
  return CloudUserDefaultsUtils::boolForKey(checkedPasswordKey(uid));
}

void ZVUserManager::setUser(const QString& uid, bool checkedPassword) {
  CloudUserDefaultsUtils::setBool(checkedPassword, checkedPasswordKey(uid));
}

bool ZVUserManager::separatePwdOpened() const {
  const QString value = CloudUserDefaultsUtils::objectForUserKey(kSeparatePasswordKey).toString();
  return value.compare("isOn", Qt::CaseInsensitive) == 0;
}

void ZVUserManager::setSeparatePwdOpened(bool opened) {
  CloudUserDefaultsUtils::setUserObject(opened ? "isOn" : "isOff", kSeparatePasswordKey);
}

void ZVUserManager::willLogout() {
  {
    const std::lock_guard lock(mutex_);
    ++session_;
    userInfoHasBeenUpdated_ = false;
  }
  setUser(QString::number(uin()), false);
}
