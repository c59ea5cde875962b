#pragma once

#include <memory>

#include "platform/net/HttpClient.h"
#include "sdk/login/store/LoginDeployment.h"

/// No frame is longer: its length has 16 bits.
constexpr int64_t kLargestLoginResponse = 1 << 16;

/// Posts a frame to the login proxy of the server.
platform::HttpRequest loginProxyRequest(const LoginEndpoint& server, const QByteArray& frame);

class NQFConnectProtocol {
 public:
  virtual ~NQFConnectProtocol() = default;
  virtual void nqfDidConnectToHost(const QString& /*host*/, uint16_t /*port*/) {}
  /// The whole body of the answer, whatever its status.
  virtual void nqfDidReceiveData(const QByteArray& /*data*/) {}
  virtual void nqfDidFailWithError(const platform::Error& /*error*/) {}
};

/// Posts one login frame to the deployment's first HTTP proxy, without the server list. The
/// delegate hears on the login queue.
class NQFConnect {
 public:
  /// The request keeps the usual time-out.
  void sendData(const QByteArray& frame, double timeout,
                std::weak_ptr<NQFConnectProtocol> delegate);
  /// A request that has started goes on.
  void cancel();

 private:
  std::shared_ptr<platform::HttpCall> httpRequest_;
};
