#pragma once

#include "sdk/login/wire/QRCodeCmd.h"
#include "sdk/login/wire/QRCodeTlvs.h"
#include "sdk/login/wire/TlvList.h"

/// The steps of a login by QR code: two of the device that shows the code, two of the one that
/// scans it. The engine's QRCodeCmd_0x12, _0x13 and _0x14 also keep what the answers tell.

/// The password ticket that a confirmed code brings.
struct QRLoginTicket {
  QByteArray sig;
  QByteArray sigKey;
  QByteArray noPicSig;

  bool isWhole() const { return !sig.isEmpty() && !sigKey.isEmpty(); }
  void addTo(QMap<int, QByteArray>& items) const;
  static QRLoginTicket takeFrom(QMap<int, QByteArray>& items);
};

/// The tags that a request wants to see in its answer.
struct QRWantedTags {
  static constexpr size_t kMost = 64;
  std::vector<uint16_t> awTlvFieled;
  /// False when the list is full.
  bool addReqTlv(uint16_t tag);
};

/// Fetches a code.
class QRCodeCmd_0x31 : public QRCodeCmd {
 public:
  static constexpr uint16_t kCommand = 0x31;
  /// The other result that brings a code: it has been pushed to a phone as well.
  static constexpr uint8_t kPushed = 2;
  QRCodeCmd_0x31() : QRCodeCmd(kCommand) {}

  QByteArray loginSig;
  TlvList reqTlvList{QRCodeTlvFactory::initTlvWithTag};
  /// Takes the place of a record with its tag; null is ignored.
  void addReqTlv(AuthexTlvPtr record) { reqTlvList.set(std::move(record)); }

  QByteArray qrSig;
  QByteArray qrPicData;
  uint32_t dwExpireTime = 0;
  uint16_t wQueryTime = 0;

 private:
  void requestBody(Fields& f) override;
  void responseBody(Fields& f) override;
  void picture(Fields& f);
};

/// Asks whether the code has been confirmed.
class QRQueryCmd : public QRCodeCmd, public QRWantedTags {
 public:
  static constexpr uint16_t kCommand = 0x12;
  /// The item of the answer that holds the ticket "TGTQR".
  static constexpr int kTgtQrTag = 101;
  QRQueryCmd() : QRCodeCmd(kCommand) {}

  QByteArray qrSig;
  QByteArray loginSig;

  uint32_t dwSigTime = 0;
  QRLoginTicket ticket;
  /// All other items, by tag.
  QMap<int, QByteArray> rspTlvList;

 private:
  void requestBody(Fields& f) override;
  void responseBody(Fields& f) override;
};

/// What the two commands of the scanning device share.
class QRScannerCmd : public QRCodeCmd {
 public:
  QByteArray qrCodeSig;
  QByteArray clientSt;
  QMap<int, QByteArray> reqTlvDataDic;
  /// Null is ignored.
  void setTlv(int tag, const QByteArray& data);

  uint32_t dwStTime = 0;
  /// Of the application that shows the code.
  QString appName;

 protected:
  using QRCodeCmd::QRCodeCmd;
  /// The account and the result with what goes with it. False for a refusal.
  bool outcome(Fields& f);
};

/// Checks a scanned code.
class QRVerifyCmd : public QRScannerCmd, public QRWantedTags {
 public:
  static constexpr uint16_t kCommand = 0x13;
  QRVerifyCmd() : QRScannerCmd(kCommand) {}

  QByteArray guid;
  uint8_t cPlatForm = 2;
  uint16_t wAppVersion = 0;

  /// 1 when the confirmation is to carry the password ticket.
  std::optional<uint8_t> needAha1;
  QByteArray randSeed;
  /// All other items, by tag.
  QMap<int, QByteArray> rspTlvDataDic;

 private:
  void requestBody(Fields& f) override;
  void responseBody(Fields& f) override;
};

/// Confirms the login of the other device.
class QRConfirmCmd : public QRScannerCmd {
 public:
  static constexpr uint16_t kCommand = 0x14;
  QRConfirmCmd() : QRScannerCmd(kCommand) {}

  /// Empty, or items with a new password ticket under the key of the one that was sent.
  QByteArray sealedTicket;

 private:
  void requestBody(Fields& f) override;
  void responseBody(Fields& f) override;
};
