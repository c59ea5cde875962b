#pragma once

#include <QByteArray>
#include <QString>
#include <memory>

#include "platform/foundation/Error.h"
#include "platform/foundation/queues/Queue.h"

namespace platform {

/// The phone's error numbers stand under this domain: 60 timed out, 61 refused, 51 no network.
inline const QString kSocketErrorDomain = QStringLiteral("SocketErrorDomain");

class AsyncSocketDelegate {
 public:
  virtual ~AsyncSocketDelegate() = default;
  virtual void didConnectToHost(const QString& /*host*/, uint16_t /*port*/) {}
  virtual void didWriteData(int64_t /*tag*/) {}
  virtual void didReadData(const QByteArray& /*data*/, int64_t /*tag*/) {}
  /// Once for each connectToHost() that was accepted. No error: one side closed in good order.
  virtual void didDisconnect(const Error& /*error*/) {}
};

/// A TCP connection whose reads and writes are queued, also before it is established. The delegate
/// is called on the queue; once it is cleared or the socket destroyed, queued events are dropped
/// too. Runs over base::StreamTransport, so it works in a simulation. Any thread.
class AsyncSocket {
 public:
  explicit AsyncSocket(const std::weak_ptr<AsyncSocketDelegate>& delegate,
                       const Queue& queue = Queue::main());
  /// Closes without a further event.
  ~AsyncSocket();

  void setDelegate(const std::weak_ptr<AsyncSocketDelegate>& delegate);

  /// Time-outs are seconds; below 0 means none. False while there is a connection already.
  bool connectToHost(const QString& host, uint16_t port, double timeout);
  void writeData(const QByteArray& data, double timeout, int64_t tag);
  /// Tells exactly so many bytes, in the order of the calls.
  void readDataToLength(qsizetype length, double timeout, int64_t tag);
  bool isConnected() const;
  /// Closes at once; a new connectToHost() may follow right away.
  void disconnect();

 private:
  struct Owner;
  class Connection;
  bool isOpen() const;

  const std::shared_ptr<Owner> owner_;
  std::shared_ptr<Connection> connection_;
};

}  // namespace platform
