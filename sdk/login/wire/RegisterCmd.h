#pragma once

#include <functional>

#include "sdk/login/wire/Fields.h"

/// One step of a registration: its request and the answer to it, from either side. The object that
/// made a request reads its answer. One caller at a time.
class RegisterCmd {
 public:
  virtual ~RegisterCmd() = default;

  /// Appends the request. -1 and nothing when a value is too long for its count.
  virtual int encode(QByteArray& out);
  /// Reads the answer: 0, -1 when it is damaged, -2 when its JSON part is.
  virtual int decode(const QByteArray& answer);

  // The server's side.

  struct Preview {
    uint16_t wCmd = 0;
    /// Only of the commands whose body starts with it.
    QByteArray tokenData;
  };
  /// What the server needs to choose the class of a request and its key.
  static std::optional<Preview> preview(const QByteArray& request);
  bool decodeRequest(const QByteArray& request);
  QByteArray encodeResponse();

  uint16_t wVer = 0;
  uint16_t wCmd;
  uint8_t cReplayCode = 0;
  QByteArray tokenData;
  QByteArray picData;
  QByteArray picSigData;
  QString upSmsNo;
  QString upSmsMsg;
  QString jumpUrl;
  QString noticeInfo;
  QString returnInfo;
  QByteArray jsonData;
  uint32_t dwVerifyRst = 0;

  /// The reply codes that choose the extra part of an answer.
  enum Reply : uint8_t {
    success = 0,
    needPicture = 1,
    needUpSms = 2,
    needWebPage = 3,
    smsNotArrived = 4,
    resendTooEarly = 5,
    needOtherWebPage = 6,
    refused = 44,
    opaque = 255,
  };

 protected:
  explicit RegisterCmd(uint16_t command) : wCmd(command) {}

  virtual void requestBody(Fields& f) = 0;
  /// What follows the reply code. Unless overridden: an extra part, the token, the notice.
  virtual void responseBody(Fields& f);
  /// False when the reply code has none.
  virtual bool extraPart(Fields& f);

  void jsonPart(Fields& f);
  /// The token, then the token again and `more` under the key: shows that the sender has the key.
  void sealedBody(Fields& f, const QByteArray& key, const std::function<void(Fields&)>& more = {});

 private:
  void request(Fields& f);
  void answer(Fields& f);
};
