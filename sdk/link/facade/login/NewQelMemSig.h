#pragma once

#include "platform/foundation/records/Record.h"

/// One ticket of a login, as the app gets it. Belongs to its receiver.
class NewQelMemSig : public platform::Record {
 public:
  QString sigName;
  int32_t dwAppid = 0;
  QByteArray sig;
  QByteArray sigKey;

  static const platform::RecordTable& fields();
  const platform::RecordTable& recordTable() const override { return fields(); }
};
