#pragma once

#include "sdk/login/wire/QRCodeTlvs.h"

/// The records that describe this phone and this application, filled from the platform information
/// as it is now. Any thread.

/// For the tags 0x124, 0x128, 0x141, 0x145, 0x16E, 0x187, 0x190, 0x191, 0x201 and 0x202. Null for
/// any other, and when the phone does not tell what the record holds.
AuthexTlvPtr deviceTlv(uint16_t tag);

/// Null when no ksid is stored for the account.
AuthexTlvPtr ksidTlv(const QString& account);

QRCodeTlv_22 qrApplicationTlv(uint32_t appid, uint32_t subAppid = 1);
QRCodeTlv_31 qrSystemTlv();
