#pragma once

#include <QByteArray>
#include <QVariantMap>
#include <optional>

#include "sdk/login/store/AuthexErrInfo.h"
#include "sdk/login/store/device/AuthexMbPhoneInfo.h"

/// One exchange with a login server, for the report of a login.
struct ProcessNetworkInfo {
  static constexpr int16_t kConnectionLost = -2001;
  static constexpr int16_t kBadReply = -2006;

  uint16_t wCmd = 0;
  uint16_t wSubCmd = 0;
  /// The reply code, or one of the two above.
  int16_t wRst = 0;
  uint32_t dwUsed = 0;     // milliseconds
  uint32_t dwCalUsed = 0;  // milliseconds spent on a challenge
  uint16_t wTry = 0;
  QString acHostName;  // chosen
  QString acHostIp;    // connected to
  uint16_t wPort = 0;
  uint8_t cConn = 0;
  uint8_t cNetType = 0;
  uint8_t cNetwork = 0;
  QString acErrorStr;
  uint16_t wSendDataLen = 0;
  uint16_t wResvDataLen = 0;
};

/// The results that come with a failure or an error.
namespace AuthexProtocolResult {
enum : int {
  networkError = 1,
  notConnected = 5,
  badReply = 6,
  refused = 16,
  smsNotSent = 18,
  otherRefusal = 19,
  wrongSmsCode = 163,
  wrongSmsLoginCode = 216,
  devLockVerify = 220,
  ecdhDisabled = 256,
  notice = 257,
};
}  // namespace AuthexProtocolResult

/// The login session, as its engine sees it. Each step that went out ends in exactly one of the
/// first eight calls, unless the engine is reset or disconnected before. What a reply brought lies
/// in the engine's TLV store. Called on the login queue; it may reset or drop the engine.
class AuthexSelfCallBackProcotol {
 public:
  virtual ~AuthexSelfCallBackProcotol() = default;

  virtual void caculateChallenge() {}
  virtual void protocolLoginSuccessSig() {}
  virtual void protocolNegotiateSecGUID() {}
  /// The login is over.
  virtual void protocolLoginFailed(int /*result*/, const AuthexErrInfo& /*error*/) {}
  /// The login can go on.
  virtual void protocolLoginError(int /*result*/, const AuthexErrInfo& /*error*/) {}
  virtual void protocolShowPicture() {}
  virtual void protocolInputSmsCode(const AuthexMbPhoneInfo& /*phone*/) {}
  virtual void protocolInputSmsCodeBySmsVerifyLogin() {}

  virtual void protocolSetPwdFlag(int8_t /*flag*/) {}
  virtual void networkInfo(const ProcessNetworkInfo& /*exchange*/) {}
  /// Under "retry0", "retry1" ...: "hostname", "port" and "error" of a lost connection.
  virtual void addRetryHost(const QString& /*key*/, const QVariantMap& /*entry*/) {}

  /// The server has turned the key exchange off; requests go without it while there is a signature.
  virtual void setEcdhBackSig(const QByteArray& /*signature*/) {}
  virtual std::optional<QByteArray> ecdhBackSig() const { return std::nullopt; }
  /// In one of the three states of a login by SMS.
  virtual bool isSmsVerifyLogin() const { return false; }
};
