#pragma once

#include <QByteArray>
#include <QString>

#include "platform/foundation/records/Record.h"

/// What the login server tells about a user. A value.
struct AuthexUserInfo : platform::Record {
  uint32_t dwUserUin = 0;
  QString sUserMainAccount;
  uint16_t wFaceId = 0;
  uint8_t cAge = 0;
  uint8_t cGender = 0;
  QString sNickName;
  QString sFaceUrl;
  /// The encrypted account number of an entry of the shared account list. Never archived.
  QByteArray quickLoginData;

  static const platform::RecordTable& fields();
  const platform::RecordTable& recordTable() const override { return fields(); }
  QString description() const;
};
