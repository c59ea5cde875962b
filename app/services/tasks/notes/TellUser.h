#pragma once

#include "app/common/NotificationNames.h"
#include "app/common/ZVNotification.h"

/// Short messages to the user from code that knows no screen. Any thread.
namespace telluser {

inline void success(const QString& text) {
  ZVNotification::postNotificationName(kUserSuccessNotification, nullptr,
                                       QVariantMap{{kUserTextKey, text}});
}
inline void error(const QString& text) {
  ZVNotification::postNotificationName(kUserErrorNotification, nullptr,
                                       QVariantMap{{kUserTextKey, text}});
}
inline void hint(const QString& text) {
  ZVNotification::postNotificationName(kUserHintNotification, nullptr,
                                       QVariantMap{{kUserTextKey, text}});
}

}  // namespace telluser
