#pragma once

#include <functional>

#include "sdk/login/wire/TlvList.h"

/// The frames between the login SDK and its server, from either side. Any thread.

constexpr uint16_t kLoginCommand = 0x810;
constexpr uint16_t kTransportCommand = 0x812;
constexpr uint16_t kAuthexClientVersion = 8001;

/// The head of a request.
struct AuthexPkgHead {
  /// The command version tells how the frame goes on behind the head.
  enum CmdVer : uint8_t { withoutKeyBlock = 0, transportWithKeyBlock = 6, login = 7 };

  uint16_t wVersion = kAuthexClientVersion;
  uint16_t wCommand = 0;
  uint16_t wSeq_num = 0;
  uint32_t dwUin = 0;
  uint8_t cExtVer = 3;
  uint8_t cCmdVer = withoutKeyBlock;
  uint8_t cRetryTimes = 0;
  uint32_t dwClientType = 0;
  uint32_t dwPubNo = 0;
  uint32_t dwInstanceID = 0;

  void resetHead() { dwInstanceID = cRetryTimes = 0; }
  void fields(Fields& f) {
    f(wVersion, wCommand, wSeq_num, dwUin, cExtVer, cCmdVer, cRetryTimes, dwClientType, dwPubNo,
      dwInstanceID);
  }
};

struct RequestFrame {
  /// What the body is encrypted with. Without a key block it is always the random key.
  enum KeyType : uint8_t { sharedKey = 1, loginFallback = 2, transportFallback = 3 };

  AuthexPkgHead head;
  uint8_t keyType = sharedKey;
  QByteArray randomKey;
  /// The client's half of the key exchange; only with the shared key.
  QByteArray publicKey;
  QByteArray body;

  bool usesSharedKey() const;
  /// Null when a key is missing or the body is too large for a frame.
  QByteArray seal(const QByteArray& shareKey) const;
  /// `agree` gives the shared key for the client's public key. None for a damaged frame.
  static std::optional<RequestFrame> open(
      const QByteArray& frame, const std::function<QByteArray(const QByteArray&)>& agree);
};

/// Read in two steps: the first 16 bytes tell how many follow.
struct ReplyFrame {
  static constexpr qsizetype kHeadSize = 16;

  /// The reply to a request with that head.
  static QByteArray seal(const AuthexPkgHead& request, const QByteArray& body,
                         const QByteArray& key);
  /// None without the start byte, or for a length that leaves no room for the end byte.
  static std::optional<qsizetype> restLength(const QByteArray& head);
  /// The plain body, under the first key that fits. None without the end byte.
  static std::optional<QByteArray> openRest(const QByteArray& rest, const QList<QByteArray>& keys,
                                            qsizetype room);
};

/// The plain body of a login step.
struct LoginRequestBody {
  uint16_t wSubCmd = 0;
  TlvList tlvs;
  void fields(Fields& f) { f(wSubCmd, tlvs); }
};

struct LoginReplyBody {
  uint16_t wSubCmd = 0;
  uint8_t cReplyCode = 0;
  TlvList tlvs;
  void fields(Fields& f) { f(wSubCmd, cReplyCode, tlvs); }
};

/// The sub-commands of kLoginCommand.
enum class LoginSubCommand : uint16_t {
  checkPic = 0x2,
  refreshPic = 0x3,
  nameToUin = 0x4,
  checkChallenge = 0x6,
  checkSmsCode = 0x7,
  refreshSmsCode = 0x8,
  password = 0x9,
  exchangeByTgt = 0xA,
  exchangeByD2 = 0xB,
  quickLogin = 0xD,
  exchangeByA1 = 0xF,
  checkSmsLoginAccount = 0x11,
  checkSmsLoginCode = 0x12,
  refreshSmsLoginCode = 0x13,
  negotiateSecGuid = 0x14,
};
