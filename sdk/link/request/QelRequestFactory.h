#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "base/Clock.h"
#include "sdk/link/core/QelHeartbeats.h"
#include "sdk/link/core/QelSessions.h"
#include "sdk/link/request/PushRequests.h"

class QelContext;
class QelRequest;
class QelRequestCallback;

enum class QelRequestKind : uint32_t {
  SpeedTest = 1,
  PushResponse = 5,
  Transfer = 7,
  B2 = 8,
  Logoff = 9,
  B2NoUin = 10,
  GetUid = 11,
  GetAnonymUid = 13,
  GetToken = 14,
  GetWid = 15,
  Bind = 16,
  Unbind = 17,
  PushRegister = 18,
};

/// What somebody wants sent. Each kind reads only what is its own.
struct QelRequestData {
  QelRequestKind type = QelRequestKind::Transfer;
  /// From the request manager.
  int64_t seqNo = 0;
  std::shared_ptr<QelRequestCallback> callback;

  // Transfer.
  std::string command;
  std::string data;
  /// 0 for the usual one.
  base::Millis timeout{0};
  /// Resends even of what was written.
  int32_t retryCnt = 0;
  QelReqPriority priority = 5;
  /// The response may come in pieces.
  bool canRecvTLV = false;
  /// The business data is compressed in the request, or the response.
  bool busiBufUpFlag = false;
  bool busiBufDownFlag = false;
  /// The application has sent this before, under this number and so often.
  uint8_t retryFlag = 0;
  uint32_t retryTimes = 0;
  int64_t retryPkgId = 0;

  // GetUid: a ticket without an account, which no other request may use.
  std::string b2;
  std::string b2Key;
  // GetWid: the current one.
  int64_t uin = 0;
  // Bind, Unbind: the account. PushResponse: the batch's echo.
  std::string text;
  // PushResponse.
  uint32_t pushTime = 0;
  // PushRegister.
  QelPushInfo pushInfo;
};

/// Makes requests; the caller hands them to the request manager. On the SDK task.
class QelRequestFactory {
 public:
  /// Null when the context lacks what requests need, or the kind is unknown.
  static std::shared_ptr<QelRequest> buildRequest(QelRequestData data, QelContext* context);

  static std::shared_ptr<QelRequest> buildHandshakeRequest(QelContext* context, int64_t seqNo,
                                                           QelIpType ipType, bool normalSession);
  static std::shared_ptr<QelRequest> buildHeartBeatRequest(QelContext* context, int64_t seqNo,
                                                           QelProtocol protocol,
                                                           QelHeartBeatScene scene);
  static std::shared_ptr<QelRequest> buildPingRequest(QelContext* context, int64_t seqNo,
                                                      base::Millis timeout);
};
