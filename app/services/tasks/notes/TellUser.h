#pragma once

#include "app/common/NotificationNames.h"
#include "app/common/ZVNotification.h"

/// Short messages to the user from code that knows no screen. Any thread.
namespace telluser {

/// `kind` is one of the kUser…Notification names.
inline void tell(const QString& kind, const QString& text) {
  ZVNotification::postNotificationName(kind, nullptr, QVariantMap{{kUserTextKey, text}});
}

inline void success(const QString& text) {
  tell(kUserSuccessNotification, text);
}
inline void error(const QString& text) {
  tell(kUserErrorNotification, text);
}
inline void hint(const QString& text) {
  tell(kUserHintNotification, text);
}

}  // namespace telluser
