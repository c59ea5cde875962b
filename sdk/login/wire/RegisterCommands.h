#pragma once

#include "sdk/login/wire/RegisterCmd.h"

/// The steps of a registration, in the order in which they are taken.

/// Asks whether an account name is free.
class RegisterCmd_0x7 : public RegisterCmd {
 public:
  RegisterCmd_0x7() : RegisterCmd(0x7) {}
  uint8_t cQueryType = 0;
  QString queryStr;
  uint32_t dwAppid = 0;
  QString bindingUin;

 private:
  void requestBody(Fields& f) override;
  void responseBody(Fields& f) override;
};

/// Submits the phone number.
class RegisterCmd_0x1 : public RegisterCmd {
 public:
  RegisterCmd_0x1() : RegisterCmd(0x1) {}
  QString phoneNo;
  QString osVer;
  QString appName;
  QString appVer;
  uint8_t cCountry = 0;
  uint8_t cLang = 0;
  uint8_t cSigType = 0;
  uint32_t dwAppid = 0;
  uint32_t dwClientIp = 0;
  QString imei;
  QString iccid;

 protected:
  void requestBody(Fields& f) override;
};

/// Submits the phone number with further items.
class RegisterCmd_0xa : public RegisterCmd_0x1 {
 public:
  RegisterCmd_0xa() { wCmd = 0xa; }
  QMap<int, QByteArray> reqTlvDataDic;
  /// Null is ignored.
  void setTlv(int tag, const QByteArray& data);

 private:
  void requestBody(Fields& f) override;
  bool extraPart(Fields& f) override;
};

/// Answers a picture.
class RegisterCmd_0x2 : public RegisterCmd {
 public:
  RegisterCmd_0x2() : RegisterCmd(0x2) {}
  uint8_t cType = 0;
  QString verifyCode;

 private:
  void requestBody(Fields& f) override;
  bool extraPart(Fields& f) override;
};

/// Asks whether the SMS that the user was to send has arrived.
class RegisterCmd_0x3 : public RegisterCmd {
 public:
  RegisterCmd_0x3() : RegisterCmd(0x3) {}
  QString phoneNo;
  uint16_t wNextCheckTime = 0;
  uint16_t wTotalTimeOver = 0;
  QString msgCode;
  /// Appends nothing for a version above 2.
  int encode(QByteArray& out) override;

 private:
  void requestBody(Fields& f) override;
  bool extraPart(Fields& f) override;
};

/// Asks for the SMS code again.
class RegisterCmd_0x4 : public RegisterCmd {
 public:
  RegisterCmd_0x4() : RegisterCmd(0x4) {}
  uint16_t wNextResendTime = 0;
  uint16_t wTotalTimeOver = 0;

 private:
  void requestBody(Fields& f) override;
  bool extraPart(Fields& f) override;
};

/// Submits the SMS code, as the key of its body.
class RegisterCmd_0x5 : public RegisterCmd {
 public:
  RegisterCmd_0x5() : RegisterCmd(0x5) {}
  QString msgCode;

 private:
  void requestBody(Fields& f) override;
  void responseBody(Fields& f) override;
};

/// Creates the account. The engine's RegisterCmd_0x6 also keeps what the answer tells.
class RegisterAccountCmd : public RegisterCmd {
 public:
  RegisterAccountCmd() : RegisterCmd(0x6) {}

  // The request.
  QString msgCode;
  QString userPwd;
  uint8_t cForceFlag = 0;
  QString regAccount;
  uint8_t cLang = 0;
  QString appUrl;
  QString userNick;
  QByteArray mGuid;
  QString appName;
  uint32_t dwOpenDevLockFlag = 0;
  /// 1: the account is for logins by SMS and gets mPassWord, which no user knows.
  uint8_t cSmsVerifyLoginFlag = 0;
  QByteArray mPassWord;
  uint32_t dwSubAppid = 0;

  // The answer.
  uint64_t llUin = 0;
  QByteArray freeSigData;
  QString jumpEmailUrl = QStringLiteral("http:");
  QByteArray msgValidSig;
  /// The main account of one that is for logins by SMS.
  std::optional<uint64_t> ddwMUin;

 private:
  void requestBody(Fields& f) override;
  void responseBody(Fields& f) override;
  void requestItems(Fields& f);
  void readRequestItems(Fields& f);
  void responseBlock(Fields& f);

  QByteArray msgCodeMd5;
};
