#pragma once

#include "sdk/login/wire/DevLockTlvs.h"
#include "sdk/login/wire/TlvList.h"

/// The packets of the device lock, the same in both directions. Any thread.

enum DevLockMessage : uint16_t {
  devLockQueryStatus = 5,
  devLockGetSms = 7,
  devLockCheckSms = 8,
  devLockClose = 12,
};

constexpr uint32_t kDevLockWrongSmsCode = 1209;

struct DevLockHead {
  uint32_t dwUin = 0;
  uint16_t wSysType = 0;
  uint16_t wMsgType = 0;
  uint32_t dwAppId = 0;
  uint32_t dwPkgSeq = 0;
  uint16_t wLocalID = 0;
  uint16_t wDevLockVer = 1;
  int8_t cEncrypt = 0;
  int8_t cReTry = 0;

  enum Result { ok = 0, tooShort = -1, wrongStart = -2, wrongLength = -3 };
  /// Reads a packet from its start byte up to the list of records.
  Result decode(base::ByteReader& packet);
  /// The whole packet; null when a record does not fit.
  QByteArray packet(TlvList tlvs) const;

  void fields(Fields& f);
};
