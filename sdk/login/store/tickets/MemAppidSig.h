#pragma once

#include <QMap>

#include "sdk/login/store/tickets/MemSig.h"

/// Tickets by name. A value.
struct MemSigManager : platform::Record {
  QMap<QString, MemSig> sigDict;

  static const platform::RecordTable& fields();
  const platform::RecordTable& recordTable() const override { return fields(); }
};

/// The tickets of one appid, and how long they last. A value.
struct MemAppidSig : platform::Record {
  uint32_t dwAppid = 0;
  uint32_t dwPriority = 0;  // the smaller, the higher
  uint32_t dwTime = 0;      // when the lifetime began, in seconds since 1970
  uint32_t dwExpTime = 0;   // the lifetime in seconds
  MemSigManager memSigManager;

  static const platform::RecordTable& fields();
  const platform::RecordTable& recordTable() const override { return fields(); }
};
