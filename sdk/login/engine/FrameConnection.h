#pragma once

#include <functional>
#include <memory>

#include "sdk/login/engine/SocketNetworkAdapter.h"
#include "sdk/login/store/servers/RemortServerList.h"

/// Sends a frame to a login server and reads the frame that answers it: what the login engine and
/// the transport channel have in common. Lives on the login queue, in a shared pointer; its owner
/// may drop it from inside a callback.
class FrameConnection : public SocketNetworkAdapterProtocol,
                        public std::enable_shared_from_this<FrameConnection> {
 public:
  class Owner {
   public:
    virtual ~Owner() = default;
    /// `rest` is what follows the head, or none when the head is damaged. `size` counts both.
    virtual void didReceiveFrame(const std::optional<QByteArray>& rest, qsizetype size) = 0;
    /// Also when the server closes in good order while an answer is owed.
    virtual void didLoseConnection(const platform::Error& error) = 0;
  };

  explicit FrameConnection(std::weak_ptr<Owner> owner) : owner_(std::move(owner)) {}

  /// The server's time-out holds for connecting, writing and each read.
  bool connect(const RemortServerList::Server& server);
  bool isConnected() const { return adapter_ && adapter_->isConnected(); }
  void send(const QByteArray& frame);
  void disconnect();

  /// The server that was last reached; an empty host before that.
  const LoginEndpoint& reached() const { return reached_; }
  LoginTransport transport() const;

 private:
  void didConnectToHost(const QString& host, uint16_t port) override;
  void didReadData(const QByteArray& data, int64_t tag) override;
  void didDisconnectWithError(const platform::Error& error) override;
  void onSocketDidDisconnect() override;
  void finish(const std::optional<QByteArray>& rest);

  const std::weak_ptr<Owner> owner_;
  std::shared_ptr<SocketNetworkAdapter> adapter_;
  LoginEndpoint reached_;
  double timeOut_ = 10;
  bool awaitsResponse_ = false;
};
