#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "sdk/link/config/IPInfoModel.h"
#include "sdk/link/core/Alarm.h"
#include "sdk/link/core/QelSessions.h"
#include "sdk/link/session/QelConnectionBase.h"
#include "sdk/link/session/QelSessionResult.h"
#include "sdk/link/session/QelSessionTrace.h"

class QelRequest;
class QelSession;
namespace NEWZMF_SERVICE {
struct QelCmdHandShakeRsp;
}

enum class QelSessionState : int32_t {
  Init = 0,
  Connecting = 1,
  Connected = 2,
  Handshaking = 3,
  Established = 4,
  /// Lost, refused or given up.
  Error = 5,
  /// Closed by its owner.
  Cancelled = 6,
};
const char* ToString(QelSessionState state);

using QelSessionPtr = std::shared_ptr<QelSession>;

/// The owner of sessions. It may let the session go in any of these calls.
class QelSessionCallback {
 public:
  virtual ~QelSessionCallback() = default;

  virtual void sendDataSuccess(const QelSessionPtr&, const QelDataPtr&) {}
  virtual void sendDataFail(const QelSessionPtr&, const QelDataPtr&) {}
  virtual void dataReceived(const QelSessionPtr&, const QelDataPtr&) {}
  virtual void notifySessionResult(const QelSessionPtr& session, QelSessionResult result,
                                   const std::string& serverIp) = 0;
  virtual void processHandshakeRsp(const QelSessionPtr&,
                                   const NEWZMF_SERVICE::QelCmdHandShakeRsp&) {}
};

/// One attempt to reach one address and, when it succeeds, what carries frames there. A second
/// session may follow it, to another server or to replace it: then frames take the new route as
/// soon as that stands, and this one drops its own connection some minutes later. Never started
/// twice. On the SDK task.
class QelSession final : public QelWatchedSession,
                         private QelConnectionCallback,
                         public std::enable_shared_from_this<QelSession> {
 public:
  QelSession(const IPInfoModel& model, std::weak_ptr<QelSessionCallback> callback,
             QelContext* context, int64_t number, QelSessionType type = QelSessionType::Normal);
  ~QelSession() override;

  IPInfoModel ipModel;
  QelSessionTrace trace;

  void run();
  /// Reports nothing more.
  void close();

  /// Frames can be sent over this very session; for an established one the server has agreed.
  bool isOK() const;
  bool isEstablished() const { return state_ == QelSessionState::Established; }
  /// Established, or a renewal that has reported its success already on connecting.
  bool isPreferred() const;
  /// Its outcome, or that of the last that follows it, is still open.
  bool isRunning() const;
  QelSessionState state() const { return state_; }
  /// TCP comes before HTTP.
  int priority() const { return ipModel.protocol == QelProtocol::Tcp ? 10 : 5; }
  int64_t number() const { return number_; }

  // This session and those that follow it, one after the other.
  void setRedirectSession(const QelSessionPtr& session);
  const QelSessionPtr& redirectSession() const { return redirect_; }
  /// The last one that satisfies the condition; null when there is none.
  QelSessionPtr last(const std::function<bool(const QelSession&)>& condition);

  /// Over this very session. False when it cannot carry frames.
  bool send(const QelDataPtr& frame, int64_t seqNo, QelReqPriority priority, base::Millis timeout);
  void cancelPacket(int64_t seqNo);
  /// Frames that went out here and are neither answered nor failed.
  const std::vector<int64_t>& seqList() const { return seqList_; }
  bool carries(int64_t seqNo) const;
  /// What the server remembers of the client; the packer keeps it.
  uint32_t& sessionId() { return sessionId_; }

  QelSessionType sessionType() const override { return type_; }
  bool isBeingReplaced() const override;
  void incReqTimeoutCnt() override { ++requestTimeouts_; }
  void clearReqTimeoutCnt() override { requestTimeouts_ = 0; }
  bool reachLimit() const override { return requestTimeouts_ > 0; }

 private:
  void sendDataSuccess(QelConnectionBase& connection, const QelDataPtr& data) override;
  void sendDataFail(QelConnectionBase& connection, const QelDataPtr& data) override;
  bool dataReceived(QelConnectionBase& connection, const QelDataPtr& data) override;
  void stateChanged(QelConnectionBase& connection, QelConnectionState from, QelConnectionState to,
                    int error) override;
  /// Requests look at their own time.
  void packetReceiveTimeout(QelConnectionBase&, const QelDataPtr&) override {}

  void connect();
  void connected();
  void disconnected(int error);
  void performHandshake();
  bool isHandshake(const QelData& data) const;
  void handshakeAnswered(const QelDataPtr& data);
  /// False when the response is unusable.
  bool acceptHandshake(const QelRequest& request, const QelData& data);
  void fail(QelSessionResult result);
  void notifyResult(QelSessionResult result);
  void checkRedirect();
  void leaveToRedirect();
  void removeSeq(int64_t seqNo) { std::erase(seqList_, seqNo); }
  void setState(QelSessionState state);
  /// Latest addresses over TCP count as success once they are connected; nothing is faster. Not
  /// when TCP is tried beside a session over HTTP: what connects may still let nothing through.
  bool succeedsOnConnect() const;

  QelContext* const context_;
  const std::weak_ptr<QelSessionCallback> callback_;
  const int64_t number_;
  const QelSessionType type_;
  QelSessionState state_ = QelSessionState::Init;
  std::shared_ptr<QelConnectionBase> connection_;
  /// Null when no response to one is awaited.
  std::shared_ptr<QelRequest> handshake_;
  qel::Alarm handshakeTimer_;
  QelSessionPtr redirect_;
  qel::Alarm redirectTimer_;
  uint32_t sessionId_ = 0;
  std::vector<int64_t> seqList_;
  int requestTimeouts_ = 0;
};
