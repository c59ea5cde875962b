#pragma once

#include "platform/foundation/NotificationCenter.h"

/// How the library's parts reach the report task. Any thread.
namespace webnet {

inline const QString kRXDoReportNotification = QStringLiteral("kRXDoReportNotification");
/// User info "type": a Statistic.
inline const QString kRXIncreaseSTValueNotification =
    QStringLiteral("kRXIncreaseSTValueNotification");

enum class Statistic { pageView = 0, dnsStarted = 1, dnsAnswered = 2 };

inline void count(Statistic what) {
  platform::NotificationCenter::shared()->post(kRXIncreaseSTValueNotification, {},
                                               QVariantMap{{"type", static_cast<int>(what)}});
}

}  // namespace webnet
