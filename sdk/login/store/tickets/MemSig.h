#pragma once

#include <QByteArray>
#include <QString>

#include "platform/foundation/records/Record.h"

/// One ticket. A value.
struct MemSig : platform::Record {
  /// Of its type ("TGT", "ST" ...), or the domain that it is good for.
  QString sigName;
  uint32_t dwAppid = 0;
  QByteArray sig;
  QByteArray sigKey;
  uint32_t dwSigTime = 0;  // when it came, in seconds since 1970
  uint32_t dwValidTime = 0;
  QString sigDesc;

  static const platform::RecordTable& fields();
  const platform::RecordTable& recordTable() const override { return fields(); }
  /// For logs: lengths in place of ticket and key.
  QString description() const;
};
