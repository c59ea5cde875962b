#pragma once

#include "sdk/chatapp/transport/AppCommunicateData.h"

/// Carries one record at a time over the pasteboards: the general one, or before system version 7
/// two named ones that all apps share. Main thread.
class AppCommunicate {
 public:
  static bool setAppCommunicateData(const AppCommunicateData& record, const QString& appId);
  /// Reading empties the pasteboard, so a record is received once.
  static std::optional<AppCommunicateData> appCommunicateDataForAppID(const QString& appId);
};
