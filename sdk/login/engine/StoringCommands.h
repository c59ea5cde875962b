#pragma once

#include "sdk/login/wire/QRCodeCommands.h"
#include "sdk/login/wire/RegisterCommands.h"

/// The commands of the side channel whose answers leave something in the platform information. On
/// the login queue.

/// Remembers an account that was made for logins by SMS, for the login that follows.
class RegisterCmd_0x6 : public RegisterAccountCmd {
 public:
  int decode(const QByteArray& answer) override;
};

/// Stores the password ticket of a confirmed code, and the ticket "TGTQR".
class QRCodeCmd_0x12 : public QRQueryCmd {
 public:
  int decode(const QByteArray& answer) override;
};

/// Keeps whether the confirmation needs the password ticket, and the account's random seed.
class QRCodeCmd_0x13 : public QRVerifyCmd {
 public:
  int decode(const QByteArray& answer) override;
};

/// Stores the new password ticket, if the answer brings one.
class QRCodeCmd_0x14 : public QRConfirmCmd {
 public:
  int decode(const QByteArray& answer) override;
};
