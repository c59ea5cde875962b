#pragma once

#include <QList>
#include <QString>

/// Its logins are shared with the maker's other apps.
constexpr uint32_t kMessengerAppid = 16;

/// Whose tickets a login asks for, and which.
struct LoginRequest {
  /// A number or a name, without blanks around it.
  QString account;
  uint32_t appid = 0;
  uint32_t sigBitmap = 0;
  /// These get an "ST" each.
  QList<uint32_t> otherAppids;
  /// 0: the one that the host has set.
  uint32_t subAppid = 0;
  /// Whose ticket is spent.
  uint32_t byAppid = 0;
  uint32_t bySubAppid = 1;
};
