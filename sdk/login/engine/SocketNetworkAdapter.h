#pragma once

#include <deque>
#include <memory>

#include "platform/net/AsyncSocket.h"
#include "platform/net/HttpClient.h"
#include "sdk/login/engine/NQFConnect.h"
#include "sdk/login/store/servers/TryServerSet.h"

inline const QString kAuthexErrorDomain = QStringLiteral("com.marvane.authexsdk");

class SocketNetworkAdapterProtocol {
 public:
  virtual ~SocketNetworkAdapterProtocol() = default;
  /// Over HTTP: the answer has arrived.
  virtual void didConnectToHost(const QString& /*host*/, uint16_t /*port*/) {}
  virtual void didReadData(const QByteArray& /*data*/, int64_t /*tag*/) {}
  virtual void didDisconnectWithError(const platform::Error& /*error*/) {}
  /// The server has closed the connection in good order.
  virtual void onSocketDidDisconnect() {}
};

/// A connection to a login server that looks like a socket, whether it is one or each frame is
/// posted to the HTTP proxy. The server list says which at the moment of the connect. Nothing is
/// heard of a connection after disconnect() or the next connect. Lives on the login queue, in a
/// shared pointer.
class SocketNetworkAdapter : public platform::AsyncSocketDelegate,
                             public NQFConnectProtocol,
                             public std::enable_shared_from_this<SocketNetworkAdapter> {
 public:
  enum HttpError {
    httpFailed = -220,
    httpBadStatus = -382,
    httpNobodyReads = -437,
    httpTooShort = -452,
    nqfNobodyReads = -538,
    nqfTooShort = -554,
  };

  explicit SocketNetworkAdapter(std::weak_ptr<SocketNetworkAdapterProtocol> delegate);
  ~SocketNetworkAdapter() override { disconnect(); }

  /// Time-outs are seconds. Writes and reads may follow at once.
  bool connectToHost(const QString& host, uint16_t port, double timeout);
  /// Never over HTTP: each frame needs a connect of its own.
  bool isConnected() const;
  LoginTransport transport() const { return transport_; }
  void writeData(const QByteArray& frame, double timeout, int64_t tag);
  /// Bytes of an HTTP answer that are there already are told before the call returns.
  void readDataToLength(qsizetype length, double timeout, int64_t tag);
  void disconnect();

 private:
  struct Read {
    int64_t tag;
    qsizetype length;
  };

  void didConnectToHost(const QString& host, uint16_t port) override;
  void didReadData(const QByteArray& data, int64_t tag) override;
  void didDisconnect(const platform::Error& error) override;
  void nqfDidConnectToHost(const QString& host, uint16_t port) override;
  void nqfDidReceiveData(const QByteArray& data) override;
  void nqfDidFailWithError(const platform::Error& error) override { didDisconnect(error); }

  void didFinishPost(const platform::HttpResponse& response, const platform::Error& error);
  void serveFirstRead(HttpError nobodyReads, HttpError tooShort);
  void deliver(const Read& read);
  void fail(HttpError code, const QString& message);

  const std::weak_ptr<SocketNetworkAdapterProtocol> adapterDelegate_;
  LoginTransport transport_ = LoginTransport::bin;
  LoginEndpoint server_;
  std::unique_ptr<platform::AsyncSocket> asyncSocket_;
  std::shared_ptr<platform::HttpCall> post_;
  bool hasResponse_ = false;
  QByteArray rspData_;
  std::deque<Read> rspReadArray_;
};
