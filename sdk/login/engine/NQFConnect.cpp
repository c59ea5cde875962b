#include "sdk/login/engine/NQFConnect.h"

#include "base/Process.h"
#include "sdk/login/store/LoginQueue.h"
#include "sdk/login/store/log/AuthexLog.h"

platform::HttpRequest loginProxyRequest(const LoginEndpoint& server, const QByteArray& frame) {
  platform::HttpRequest request;
  request.method = "POST";
  request.url =
      QString("http://%1:%2/cgi-bin/authex_proxy_login").arg(server.host).arg(server.port);
  request.body = frame;
  return request;
}

void NQFConnect::sendData(const QByteArray& frame, double timeout,
                          std::weak_ptr<NQFConnectProtocol> delegate) {
  authexInfo("NQF send %lu bytes, timeout=%u", frame.size(), static_cast<int>(timeout));
  if (httpRequest_) httpRequest_->abandon();
  const LoginEndpoint proxy =
      base::shared<LoginDeployment>()->endpoints("login.http.addresses").value(0);
  const auto finish = [proxy, delegate](const platform::HttpResponse& response,
                                        const platform::Error& error) {
    const auto receiver = delegate.lock();
    if (!receiver) return;
    if (error) return receiver->nqfDidFailWithError(error);
    receiver->nqfDidConnectToHost(proxy.host, proxy.port);
    receiver->nqfDidReceiveData(response.body);
  };
  httpRequest_ = platform::HttpClient().fetch(loginProxyRequest(proxy, frame), finish,
                                              authexRunQueue(), kLargestLoginResponse);
}

void NQFConnect::cancel() {
  authexInfo("NQF cancel");
}
