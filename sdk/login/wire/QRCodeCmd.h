#pragma once

#include "sdk/login/wire/Fields.h"

/// One step of a login by QR code: its request and the answer to it, from either side. The object
/// that made a request reads its answer. One caller at a time.
class QRCodeCmd {
 public:
  virtual ~QRCodeCmd() = default;

  /// Appends the request. -1 and nothing when a value is too long for its count.
  int encode(QByteArray& out);
  /// Reads the answer: 0, or -1 when it is damaged or answers something else.
  virtual int decode(const QByteArray& answer);

  // The server's side.

  /// 0 for a damaged request.
  static uint16_t commandOf(const QByteArray& request);
  bool decodeRequest(const QByteArray& request);
  QByteArray encodeResponse();

  struct DatabaseHead {
    uint16_t wPkgLen = 0;  // belongs to the envelope
    uint16_t wCommand = 0;
    uint16_t wServerId = 0;
    uint32_t dwClientIP = 0;
    uint16_t wClientPort = 0;
    uint32_t dwConnIP = 0;
    uint16_t wConnPort = 0;
    uint32_t dwInterfaceIP = 0;
    uint16_t wInterfacePort = 0;
    uint8_t cProcessSeq = 0;
    uint8_t cDbID = 0;
    uint16_t wPad = 0;
    void fields(Fields& f) {
      f(wCommand, wServerId, dwClientIP, wClientPort, dwConnIP, wConnPort, dwInterfaceIP,
        wInterfacePort, cProcessSeq, cDbID, wPad);
    }
  };
  struct CloudHead {
    uint16_t wVersion = 50;
    uint32_t dwSeq = 0;
    uint64_t ddwUin = 0;
    void fields(Fields& f) { f(wVersion, dwSeq, ddwUin); }
  };

  const uint16_t wCmd;
  /// Its command is wCmd from the start.
  DatabaseHead stDBPkgHead;
  CloudHead stCldPkgHead;

  QString reserved;
  uint32_t dwAppid = 0;
  uint64_t ddwUin = 0;
  uint8_t cLoginSigType = 8;
  uint8_t cResult = 0;
  QString errMsg;

 protected:
  explicit QRCodeCmd(uint16_t command) : wCmd(command) { stDBPkgHead.wCommand = command; }

  /// Both follow the heads and the reserved text.
  virtual void requestBody(Fields& f) = 0;
  virtual void responseBody(Fields& f) = 0;

  /// An answer ends with a byte that only has to be there.
  static void endByte(Fields& f);
  /// The account of an answer, which must be that of the request.
  void sameAccount(Fields& f) const;

 private:
  void request(Fields& f);
  void answer(Fields& f);
};
