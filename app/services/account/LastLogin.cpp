#include "app/services/account/LastLogin.h"

#include "app/common/LogModules.h"
#include "app/services/account/ZVUserManager.h"
#include "base/Process.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/UserDefaults.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"

namespace account {
namespace {

using platform::UserDefaults;

const QString kUidKey = QStringLiteral("LastUniversalLoginUid");
const QString kTypeKey = QStringLiteral("LastUniversalLoginType");
const QString kCloudKey = QStringLiteral("LastUniversalLoginCloud");

/// Empty for one of an earlier version.
QString idOf(const base::Deployment& cloud) {
  return QString::fromStdString(cloud.text("home.id"));
}

/// An empty file takes no room, so it can tell of a logout that the defaults could not take.
QString logoutMarker() {
  return platform::libraryFolder() + "/LoggedOut";
}

}  // namespace

LastLogin& LastLogin::shared() {
  return *base::shared<LastLogin>();
}

QString LastLogin::uid() const {
  const QString unsaved = unsavedUid_.get();
  return unsaved.isNull() ? UserDefaults::standard()->text(kUidKey) : unsaved;
}

int64_t LastLogin::type() const {
  return UserDefaults::standard()->integer(kTypeKey);
}

void LastLogin::set(const QString& uid, int64_t type) {
  const bool isSaved = UserDefaults::standard()->setAll(
      {{kUidKey, uid}, {kTypeKey, qlonglong{type}}, {kCloudKey, idOf(*platform::deployment())}});
  unsavedUid_.set(isSaved ? QString() : uid);
}

bool LastLogin::isOf(const base::Deployment& cloud) const {
  const QString known = UserDefaults::standard()->text(kCloudKey);
  return known.isEmpty() || idOf(cloud).isEmpty() || known == idOf(cloud);
}

bool LastLogin::mayBeResumed() const {
  return isOf(*platform::deployment()) &&
         ZVUserManager::sharedInstance()->isUserCheckedPassword(uid()) &&
         !platform::files::exists(logoutMarker());
}

void LastLogin::allowResuming() {
  ZVUserManager::sharedInstance()->setUser(uid(), true);
  if (unsavedUid_.get().isNull()) platform::files::remove(logoutMarker());
}

void LastLogin::forbidResuming() {
  ZVUserManager::sharedInstance()->setUser(uid(), false);
  if (mayBeResumed() && !platform::files::replace(logoutMarker(), "")) {
    platform::logError(kModuleAccount, "the logout cannot be stored");
  }
}

}  // namespace account
