#pragma once

#include <cstdint>
#include <list>
#include <memory>
#include <string>

#include "base/Clock.h"
#include "sdk/link/config/AddressTypes.h"
#include "sdk/link/core/Alarm.h"
#include "sdk/link/core/QelSessions.h"
#include "sdk/link/wire/QelData.h"

class QelConnectionBase;
class QelContext;

enum class QelConnectionState : int32_t { DisConnected = 0, Connecting = 1, Connected = 2 };
const char* ToString(QelConnectionState state);

/// The owner of a connection. It may let the connection go in any of these calls.
class QelConnectionCallback {
 public:
  virtual ~QelConnectionCallback() = default;

  virtual void sendDataSuccess(QelConnectionBase& connection, const QelDataPtr& data) = 0;
  /// The frame could not be written. Its `errCode` says why.
  virtual void sendDataFail(QelConnectionBase& connection, const QelDataPtr& data) = 0;
  /// True when the frame was taken.
  virtual bool dataReceived(QelConnectionBase& connection, const QelDataPtr& data) = 0;
  /// The error is the phone's number, 0 for none.
  virtual void stateChanged(QelConnectionBase& connection, QelConnectionState from,
                            QelConnectionState to, int error) = 0;
  /// A written frame got no response in time.
  virtual void packetReceiveTimeout(QelConnectionBase& connection, const QelDataPtr& data) = 0;
};

/// A frame that was handed to a connection, until it is answered or given up.
struct QelWritePacket {
  QelWritePacket(QelDataPtr data, int64_t seqNo, QelReqPriority priority,
                 CScopePtr<CXPTaskBase> task)
      : data(std::move(data)), seqNo(seqNo), priority(priority), timer(std::move(task)) {}

  QelDataPtr data;
  const int64_t seqNo;
  const QelReqPriority priority;
  qel::Alarm timer;
};
using QelPacketPtr = std::shared_ptr<QelWritePacket>;

/// Carries frames between one owner and one access server. Made, used and dropped on the SDK task.
class QelConnectionBase : public std::enable_shared_from_this<QelConnectionBase> {
 public:
  QelConnectionBase(QelProtocol protocol, QelContext* context);
  virtual ~QelConnectionBase() = default;
  QelConnectionBase(const QelConnectionBase&) = delete;
  QelConnectionBase& operator=(const QelConnectionBase&) = delete;

  void setCallback(std::weak_ptr<QelConnectionCallback> callback) {
    callback_ = std::move(callback);
  }
  QelProtocol protocol() const { return protocol_; }
  QelConnectionState state() const { return state_; }

  /// Writes the frame as soon as those before it allow; smaller priorities go first. The time-out
  /// counts until the response.
  virtual void send(const QelDataPtr& frame, int64_t seqNo, QelReqPriority priority,
                    base::Millis timeout) = 0;
  /// Nothing more is heard of the frame.
  virtual void cancelPacket(int64_t seqNo) = 0;
  /// The server as far as known: what was asked for, or who really answers.
  virtual std::string getServerIp() const { return serverIp_; }
  virtual uint16_t getServerPort() const { return serverPort_; }

 protected:
  using Queue = std::list<QelPacketPtr>;

  /// Routers forget idle connections without a word. Whoever asks next would wait for the whole
  /// time of the request; this way it goes out again over a new connection.
  static constexpr base::Millis kAcknowledgeTimeout = std::chrono::seconds(10);

  void setState(QelConnectionState state, int error);
  void insertToWriteQueueByPriority(QelPacketPtr packet);
  /// The first with the number; null when there is none.
  static QelPacketPtr takeFromQueue(Queue& queue, int64_t seqNo);
  /// The largest segments that a new connection may use; 0 off Wi-Fi, where the system knows best.
  int segmentSize() const;
  std::shared_ptr<QelConnectionCallback> owner() const { return callback_.lock(); }

  QelContext* const context_;
  Queue writeQueue_;
  std::string serverIp_;
  uint16_t serverPort_ = 0;

 private:
  const QelProtocol protocol_;
  QelConnectionState state_ = QelConnectionState::DisConnected;
  std::weak_ptr<QelConnectionCallback> callback_;
};
