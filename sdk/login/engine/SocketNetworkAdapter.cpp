#include "sdk/login/engine/SocketNetworkAdapter.h"

#include "sdk/login/store/LoginQueue.h"
#include "sdk/login/store/device/AuthexPlatformInfo.h"
#include "sdk/login/store/log/AuthexLog.h"

SocketNetworkAdapter::SocketNetworkAdapter(std::weak_ptr<SocketNetworkAdapterProtocol> delegate)
    : adapterDelegate_(std::move(delegate)) {}

bool SocketNetworkAdapter::connectToHost(const QString& host, uint16_t port, double timeout) {
  disconnect();
  rspData_.clear();
  server_ = {host, port};
  // Other logins switch the list's transport at any time; this connection keeps its own.
  transport_ = AuthexPlatformInfo::shared()->stServerinfo.wNetworkType();
  if (transport_ == LoginTransport::http) return true;
  asyncSocket_ = std::make_unique<platform::AsyncSocket>(weak_from_this(), authexRunQueue());
  return asyncSocket_->connectToHost(host, port, timeout);
}

bool SocketNetworkAdapter::isConnected() const {
  return asyncSocket_ && asyncSocket_->isConnected();
}

void SocketNetworkAdapter::writeData(const QByteArray& frame, double timeout, int64_t tag) {
  if (asyncSocket_) return asyncSocket_->writeData(frame, timeout, tag);
  if (transport_ != LoginTransport::http) return;
  platform::HttpRequest request = loginProxyRequest(server_, frame);
  request.silence = base::Millis(static_cast<int64_t>(timeout * 1000));
  post_ = platform::HttpClient().fetch(
      request,
      [weak = weak_from_this()](const auto& response, const auto& error) {
        if (const auto self = weak.lock()) self->didFinishPost(response, error);
      },
      authexRunQueue(), kLargestLoginResponse);
}

void SocketNetworkAdapter::readDataToLength(qsizetype length, double timeout, int64_t tag) {
  if (asyncSocket_) return asyncSocket_->readDataToLength(length, timeout, tag);
  if (rspData_.size() >= length) return deliver({tag, length});
  rspReadArray_.push_back({tag, length});
  // The whole answer is here and the rest of its frame is not: no more will come.
  const bool isAnswered = transport_ == LoginTransport::http && hasResponse_;
  if (isAnswered) serveFirstRead(httpNobodyReads, httpTooShort);
}

void SocketNetworkAdapter::disconnect() {
  asyncSocket_.reset();
  if (const auto post = std::exchange(post_, nullptr)) post->abandon();
  rspReadArray_.clear();
  hasResponse_ = false;
}

void SocketNetworkAdapter::didConnectToHost(const QString& host, uint16_t port) {
  if (const auto delegate = adapterDelegate_.lock()) delegate->didConnectToHost(host, port);
}

void SocketNetworkAdapter::didReadData(const QByteArray& data, int64_t tag) {
  if (const auto delegate = adapterDelegate_.lock()) delegate->didReadData(data, tag);
}

void SocketNetworkAdapter::didDisconnect(const platform::Error& error) {
  disconnect();
  const auto delegate = adapterDelegate_.lock();
  if (!delegate) return;
  error ? delegate->didDisconnectWithError(error) : delegate->onSocketDidDisconnect();
}

void SocketNetworkAdapter::nqfDidConnectToHost(const QString& host, uint16_t port) {
  rspData_.clear();
  didConnectToHost(host, port);
}

void SocketNetworkAdapter::nqfDidReceiveData(const QByteArray& data) {
  rspData_ += data;
  serveFirstRead(nqfNobodyReads, nqfTooShort);
}

void SocketNetworkAdapter::didFinishPost(const platform::HttpResponse& response,
                                         const platform::Error& error) {
  post_.reset();
  if (error) return fail(httpFailed, "HTTP Response Timeout");
  authexInfo("HTTP answer of %@: status %d", response.url, response.status);
  didConnectToHost(server_.host, server_.port);
  if (response.status < 200 || response.status > 299) {
    return fail(httpBadStatus,
                QString("HTTP Response Status Code : %1 Error").arg(response.status));
  }
  rspData_ = response.body;
  hasResponse_ = true;
  serveFirstRead(httpNobodyReads, httpTooShort);
}

void SocketNetworkAdapter::serveFirstRead(HttpError nobodyReads, HttpError tooShort) {
  if (rspReadArray_.empty()) {
    return fail(nobodyReads,
                QString("status error. rspDatalen=%1, but rspReadArray=nil").arg(rspData_.size()));
  }
  const Read read = rspReadArray_.front();
  if (rspData_.size() < read.length) {
    return fail(tooShort, QString("Do not have enough data, datalen=%1, readLen=%2")
                              .arg(rspData_.size())
                              .arg(read.length));
  }
  rspReadArray_.pop_front();
  deliver(read);
}

void SocketNetworkAdapter::deliver(const Read& read) {
  const auto self = shared_from_this();
  const QByteArray data = rspData_.first(read.length);
  rspData_.remove(0, read.length);
  authexTrace("read %lu bytes of an HTTP answer", data.size());
  didReadData(data, read.tag);
}

void SocketNetworkAdapter::fail(HttpError code, const QString& message) {
  const auto self = shared_from_this();
  authexError("%@", message);
  didDisconnect({.domain = kAuthexErrorDomain, .code = code, .text = message, .details = {}});
}
