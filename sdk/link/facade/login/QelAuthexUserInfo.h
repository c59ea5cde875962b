#pragma once

#include "platform/foundation/records/Record.h"

/// The account record that a password login hands to the app. Belongs to its receiver.
class QelAuthexUserInfo : public platform::Record {
 public:
  uint32_t dwUserUin = 0;
  QString sUserMainAccount;
  uint16_t wFaceId = 0;
  uint8_t cAge = 0;
  uint8_t cGender = 0;
  QString sNickName;
  QString sFaceUrl;
  /// Neither archived nor copied.
  QByteArray quickLoginData;

  /// The record in a login's result or information; null when the value holds no such record.
  static std::shared_ptr<QelAuthexUserInfo> from(const QVariant& value);

  static const platform::RecordTable& fields();
  const platform::RecordTable& recordTable() const override { return fields(); }
};
