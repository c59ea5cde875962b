#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "sdk/link/config/AddressTypes.h"

class QelRequestPacker;

/// How urgent a request is; smaller goes first.
using QelReqPriority = int32_t;

enum class QelSessionType : int32_t {
  Normal = 0,
  /// Opened because a handshake response named another server.
  Redirect = 1,
  /// Opened to replace a session on which requests timed out.
  Renew = 2,
};

enum class QelSessionManagerState : int32_t { NoAvail = 0, Connecting = 1, Avail = 2 };

/// One session, as the request monitor judges it.
class QelWatchedSession {
 public:
  virtual ~QelWatchedSession() = default;

  virtual QelSessionType sessionType() const = 0;
  /// A session that will replace it is under way.
  virtual bool isBeingReplaced() const = 0;
  virtual void incReqTimeoutCnt() = 0;
  virtual void clearReqTimeoutCnt() = 0;
  /// Enough requests have timed out on it.
  virtual bool reachLimit() const = 0;
};

/// The sessions, as the rest of the link sees them; the session manager implements it. On the SDK
/// task, but for start() and renewCurSession(), which any thread may call.
///
/// What became of a frame, and every response, goes to the QelRequestManager: requestSendSuccess(),
/// requestSendFail(), responseReceived(), receivedTLV(), NotifySessionBrokenAll(),
/// NotifySessionBroken() and NotifyOpenSessionError().
class QelSessions {
 public:
  virtual ~QelSessions() = default;

  /// Starts a race for a session when none is running.
  virtual void start() = 0;
  /// Somebody uses the phone, who must not wait until the next race is due.
  virtual void endPause() = 0;
  /// Closes every session and starts a new race.
  virtual void reInitSession() = 0;
  virtual void clearSession(bool retry) = 0;
  /// Keeps only the current session.
  virtual void clearOtherSession() = 0;
  virtual void renewCurSession(QelSessionType type) = 0;
  virtual void resetTimeoutCounter() = 0;

  virtual QelSessionManagerState state() const = 0;
  bool isAvaliable() const { return state() == QelSessionManagerState::Avail; }
  /// That of the current session; TCP without one.
  virtual QelProtocol ipPrinciple() const = 0;
  /// The client's address as the server saw it at the last handshake.
  virtual std::string clientIp() const = 0;
  virtual std::shared_ptr<QelWatchedSession> watchedSession() = 0;
  /// The one that carries the frame; null once it is answered.
  virtual std::shared_ptr<QelWatchedSession> watchedSession(int64_t seqNo) = 0;

  /// Asks the packer for a frame that suits the session and writes it. False when there was none,
  /// or no session; then nothing is heard of it.
  virtual bool send(const std::shared_ptr<QelRequestPacker>& packer, int64_t seqNo,
                    QelReqPriority priority, bool useSessionHash) = 0;
  /// Drops a frame that is not written yet and forgets one that waits for its response.
  virtual void cancelPacket(int64_t seqNo) = 0;

  virtual void notifyOverload(bool overloaded) = 0;
  virtual void postNetReachableNotification(bool reachable) = 0;

  /// Seconds since 1970, 0 for never.
  int64_t lastTimeEnterBackground = 0;
  int64_t lastTimeSessionAvaliable = 0;
};
