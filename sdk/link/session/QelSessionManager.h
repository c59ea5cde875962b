#pragma once

#include <list>
#include <memory>
#include <string>
#include <vector>

#include "sdk/link/core/NotificationCenter.h"
#include "sdk/link/core/QelSessions.h"
#include "sdk/link/session/QelSession.h"
#include "sdk/link/session/QelSessionManagerTrace.h"

/// Keeps the one long connection alive: races sessions to several servers, keeps the winner,
/// follows redirects, replaces what has gone silent, and starts anew when the network changes or
/// breaks. What sessions report goes on to the request manager. On the SDK task, but for start()
/// and renewCurSession().
class QelSessionManager final : public QelSessions,
                                public QelSessionCallback,
                                public Observer,
                                public std::enable_shared_from_this<QelSessionManager> {
 public:
  explicit QelSessionManager(QelContext* context);
  ~QelSessionManager() override;

  void init();

  void start() override;
  void endPause() override;
  void reInitSession() override;
  void clearSession(bool retry) override;
  void clearOtherSession() override;
  void renewCurSession(QelSessionType type) override;
  void resetTimeoutCounter() override;
  /// Races these beside what is there.
  void runIpModels(const std::vector<IPInfoModel>& models);

  QelSessionManagerState state() const override { return state_; }
  QelProtocol ipPrinciple() const override;
  std::string clientIp() const override { return clientIp_; }
  std::shared_ptr<QelWatchedSession> watchedSession() override { return currentSession(); }
  std::shared_ptr<QelWatchedSession> watchedSession(int64_t seqNo) override;
  /// The one that frames go over.
  QelSessionPtr currentSession() const;
  /// The current session runs over HTTP.
  bool httpMode() const;
  /// Some session stands over TCP.
  bool activeTCPMode() const;
  /// Some session has not failed.
  bool validSession() const;
  bool overloaded() const { return overloadSince_ != 0; }

  bool send(const std::shared_ptr<QelRequestPacker>& packer, int64_t seqNo, QelReqPriority priority,
            bool useSessionHash) override;
  void cancelPacket(int64_t seqNo) override;
  void notifyOverload(bool overloaded) override;
  void postNetReachableNotification(bool reachable) override;

  void notify(const std::string& name, const std::any& payload) override;
  const char* observerName() const override { return "QelSessionManager"; }

 private:
  void sendDataSuccess(const QelSessionPtr& session, const QelDataPtr& data) override;
  void sendDataFail(const QelSessionPtr& session, const QelDataPtr& data) override;
  void dataReceived(const QelSessionPtr& session, const QelDataPtr& data) override;
  void notifySessionResult(const QelSessionPtr& session, QelSessionResult result,
                           const std::string& serverIp) override;
  void processHandshakeRsp(const QelSessionPtr& session,
                           const NEWZMF_SERVICE::QelCmdHandShakeRsp& response) override;

  void runSession();
  bool mayRunSession();
  void runNextSession(bool ignoreTryingLatest);
  void runSessionFail();
  void insertSession(const QelSessionPtr& session);
  void runWaitingSessions();

  void renewed(const QelSessionPtr& session, bool success);
  void sessionWon(const QelSessionPtr& session, const std::string& serverIp);
  void stopOthers(const QelSessionPtr& winner, bool httpOnly);
  void sessionLost(const QelSessionPtr& session);
  void sessionFailed(const QelSessionPtr& session, QelSessionResult result);
  void requestsBroken(QelSession& session);

  void learnClientInfo(const std::string& info);
  void redirect(const QelSessionPtr& session, const NEWZMF_SERVICE::QelCmdHandShakeRsp& response);
  /// The sessions that have led to this one, and itself. Those that have ended meanwhile don't
  /// count: servers may send a client back another day.
  std::vector<QelSessionPtr> chainOf(const QelSession& session) const;
  void followWith(const QelSessionPtr& session, const IPInfoModel& model, QelSessionType type);

  void reachabilityChanged();
  void resolved(const QelDnsResolved& result);
  void setState(QelSessionManagerState state);
  void postStatus(QelSessionManagerState state);
  void keyLog(const std::string& event);
  void onTask(std::function<void()> body);

  QelContext* const context_;
  QelSessionManagerState state_ = QelSessionManagerState::NoAvail;
  /// By priority, each with what follows it.
  std::list<QelSessionPtr> sessions_;
  int64_t lastSessionNo_ = 0;
  qel::Alarm raceTimer_;
  QelSessionManagerTrace trace_;
  std::string clientIp_;
  /// Races lost in a row.
  int failCount_ = 0;
  /// Only logged.
  int reachabilityChanges_ = 0;
  /// Monotonic milliseconds; 0 for not overloaded.
  int64_t overloadSince_ = 0;
};
