#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <utility>

#include "base/Clock.h"
#include "sdk/link/core/Alarm.h"
#include "sdk/link/core/QelErrorInfos.h"
#include "sdk/link/core/QelLoginTypes.h"
#include "sdk/link/core/QelSessions.h"
#include "sdk/link/request/QelRequestPacker.h"
#include "sdk/link/request/QelRequestTrace.h"
#include "sdk/link/wire/Gask.h"
#include "sdk/link/wire/QelData.h"
#include "sdk/link/wire/QelPacketUtil.h"
#include "sdk/link/wire/ZmfPacket.h"
#include "sdk/tagged/UniAttribute.h"

class QelContext;
class QelLogin;

/// Hears how a request ended. Each command has an interface of its own; one of another kind is not
/// called. On the SDK task.
class QelRequestCallback {
 public:
  virtual ~QelRequestCallback() = default;
  virtual void didRequestTimeout() {}
};

/// One command on its way over the long connection: waits until it may go, is packed, sent again
/// when that makes sense, and ends exactly once, by one of the four dispatch operations. A command
/// fills in how it wants to be sent, its data, and reads its response. The QelRequestManager drives
/// it, on the SDK task.
class QelRequest : public std::enable_shared_from_this<QelRequest> {
 public:
  using Response = NEWZMF_PROTOCAL::ZmfDownstream;

  QelRequest(int64_t seqNo, QelContext* context);
  virtual ~QelRequest();
  QelRequest(const QelRequest&) = delete;
  QelRequest& operator=(const QelRequest&) = delete;

  // How the command is sent; fixed before it is handed to the manager.
  const int64_t seqNo;
  std::string command;
  QelEncryptType encryptType = QelEncryptTypeNone;
  uint32_t packetFlags = 0;
  QelReqPriority priority = 5;
  base::Millis timeout;
  /// Waits until the login has what proves the user.
  bool needAuth = false;
  /// Fails at once without a network, and waits for a session.
  bool needNetwork = true;
  /// Without one it succeeds when it is written.
  bool needResponse = true;
  /// Left resends: of a frame that was never written, and in any case.
  int autoRetryCount = 1;
  int forceRetryCount = 0;
  /// The business data is packed by itself, and that of the response may be.
  bool compressRequest = false;
  bool acceptCompressedResponse = false;
  std::optional<NEWZMF_PROTOCAL::RetryInfo> retryInfo;
  std::shared_ptr<QelRequestCallback> callback;
  int64_t wid = 0;
  std::string uid;
  /// The response may come in pieces.
  void setCanRecvTlv(bool can);
  /// Travels under this ticket instead of the login's, for the account that it was made for.
  void useOwnTicket(std::string b2, std::string b2Key);
  bool hasOwnTicket() const { return hasOwnTicket_; }
  /// It would run in the account of whoever is signed in when it is packed.
  bool needsAccount() const { return needAuth || encryptType == QelEncryptTypeB2; }
  /// Goes on when the login that it was made in ends.
  virtual bool outlivesLogin() const { return false; }

  std::string busiData;
  qelgask::UniAttribute extraAttr;
  const std::shared_ptr<QelRequestPacker> packer;

  // For those who send the frame themselves.
  /// Fills the packer; false when something is missing for it.
  bool preparePacker();
  /// The whole frame, for servers that no session leads to; null on failure.
  QelDataPtr buildRequestPacket();
  /// Makes the call once the time limit has passed.
  void startRequestTimer(const CScopeCall& atLimit);
  void stopRequestTimer();

  // What the manager reports.
  void start(bool useSessionHash, const CScopeCall& atLimit);
  /// The login has a new key or token: a request that was refused for the old one may go again.
  void credentialsRenewed() { awaitsCredentials_ = false; }
  virtual void onSendSuccess(const QelData& data);
  void onSendFail(const QelData& data);
  /// Everybody on the way can write packets in plain and under the key that all clients share: a
  /// response counts only under the encrypt type that the request went out with.
  bool isAnsweredBy(const Response& response, const QelPacketWrapper& wrapper) const;
  /// The response is null only for a ping. It is lent for the call.
  void onReceive(Response* response, const QelDataPtr& data, const QelPacketWrapper& wrapper);
  /// The next piece of the response, already decoded.
  virtual void onReceiveTLVData(const QelDataPtr&) { ++nextPiece_; }
  virtual void onTimeout();
  void NotifySessionBroken();
  void NotifyOpenSessionError();
  /// Ends it with a code, unless a resend helps.
  void onRequestFail(int sdkCode);
  /// Ends it with a code; 0 when the server's code says it all.
  void fail(int sdkCode);
  void cancel();

  bool isFinished() const { return isFinished_; }
  /// 0 until a good response has announced pieces: others belong to one that was refused or
  /// damaged.
  int nextPiece() const { return nextPiece_; }
  const QelPacketWrapper& packetWrapper() const { return packetWrapper_; }
  QelRequestTrace trace;
  QelErrorInfos errorInfo;

 protected:
  /// Fills `busiData`, and `extraAttr` when there is more to say. Before every attempt.
  virtual void buildBusiData() {}
  /// Copies what the login gives into the packer. False: the request waits.
  virtual bool initPackerParam();
  /// Judges the server's codes and unpacks the business data; hands good responses to
  /// handleResponse().
  virtual void onReceiveData(Response* response, const QelDataPtr& data);
  /// Reads the business data and ends the request with reportSuccess() or fail().
  virtual void handleResponse(Response& response);

  virtual void dispatchSuccess() {}
  virtual void dispatchError() {}
  virtual void dispatchTimeout() {}
  virtual void dispatchCancel() {}
  /// Under which name the statistics know the command.
  virtual std::string reportName() const { return command; }

  /// The rest of the response comes in pieces. From now on nothing is sent again: the receiver has
  /// part of the response, and another one would repeat it.
  void awaitPieces();
  void reportSuccess();
  void reportTimeout();
  void reportRequestResult(const std::string& name);

  /// Reads the business data of a response; false, and the request has failed, when there is none
  /// or it does not decode.
  template <qelkel::Struct S>
  bool readBusiness(const Response& response, S& value, const char* name) {
    return checkBusiness(
        response.BusiBuff.empty() ? kNoBusiness : UnpackGask(response.BusiBuff, value), name);
  }
  template <qelkel::Struct S>
  void packBusiness(const S& value, const char* name) {
    busiData.clear();
    if (const int result = PackGask(value, busiData); result != Gask::Ok)
      logPackError(name, result);
  }

  /// The callback when it is of this command's kind. `take` leaves the request without one.
  template <class C>
  std::shared_ptr<C> callbackAs() const {
    return std::dynamic_pointer_cast<C>(callback);
  }
  template <class C>
  std::shared_ptr<C> takeCallbackAs() {
    return std::dynamic_pointer_cast<C>(std::exchange(callback, nullptr));
  }

  std::shared_ptr<QelLogin> login() const;
  /// Empty without a login.
  std::string loginInfo(QelLoginInfoType type) const;
  QelContext* context() const { return context_; }
  /// The frame of the current attempt has been written.
  bool sendSuccess() const { return sendSuccess_; }

 private:
  enum class End { success, error, timeout, cancel };
  static constexpr int kNoBusiness = 1;

  void finish(End end);
  bool networkAvailable() const;
  bool lacksKey(QelLogin& login) const;
  bool isReadyForSend();
  void executeRequest();
  bool tryRetryRequest();
  void retryReq();
  void setTimer(base::Millis limit);
  void updateRequestTimer();

  void unpackBusinessData(Response& response) const;
  /// True when the server's code lets the business data through.
  bool judge(const Response& response);
  void handleSpecificQELError(const Response& response);
  void resendWithNewKey();
  void resendWithNewToken();
  void needRelogin(const std::string& message);
  void handleGrayControl(const Response& response) const;

  bool checkBusiness(int result, const char* name);
  void logPackError(const char* name, int result) const;

  QelContext* const context_;
  std::optional<qel::Alarm> timer_;
  std::function<void()> atLimit_;
  int64_t timerStartMs_ = 0;
  QelPacketWrapper packetWrapper_;
  bool useSessionHash_ = false;
  bool hasOwnTicket_ = false;
  /// The current attempt has been handed to the sessions, and its frame has been written.
  bool isExecuted_ = false;
  bool sendSuccess_ = false;
  bool awaitsCredentials_ = false;
  int nextPiece_ = 0;
  bool timerRearmed_ = false;
  bool isFinished_ = false;
  /// The server's codes that were answered by sending again; each is, but once.
  std::set<int> resentAfter_;
};
