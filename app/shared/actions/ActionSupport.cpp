#include "app/shared/actions/ActionSupport.h"

#include "app/common/NotificationNames.h"
#include "app/common/ZVNotification.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/foundation/Log.h"

void actions::postFileStatusChanged() {
  ZVNotification::postNotificationName(kFileStatusChangedNotification, {});
}

void actions::reloadLists() {
  ZVNotification::postNotificationName(kFileRemovedNotification, {});
}

void actions::showFailure(const platform::Error& error, const QString& fallback) {
  ZVMessageTip::error(cloudErrorDesc(error, fallback));
  postFileStatusChanged();
}

void actions::logFailure(const QString& text, const platform::Error& error, const QString& module) {
  platform::logError(module,
                     text + error.domain + " " + QString::number(error.code) + " " + error.text);
}
