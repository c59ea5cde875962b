#include "sdk/login/engine/FrameConnection.h"

#include "base/PhoneErrors.h"
#include "sdk/login/store/log/AuthexLog.h"
#include "sdk/login/wire/LoginFrame.h"

namespace {

enum ReadTag : int64_t { headTag = 1, restTag = 2 };

}  // namespace

bool FrameConnection::connect(const RemortServerList::Server& server) {
  if (!adapter_) adapter_ = std::make_shared<SocketNetworkAdapter>(weak_from_this());
  timeOut_ = server.timeout;
  awaitsResponse_ = false;
  return adapter_->connectToHost(server.host, server.port, timeOut_);
}

void FrameConnection::send(const QByteArray& frame) {
  awaitsResponse_ = true;
  adapter_->writeData(frame, timeOut_, headTag);
  adapter_->readDataToLength(ReplyFrame::kHeadSize, timeOut_, headTag);
}

void FrameConnection::disconnect() {
  awaitsResponse_ = false;
  if (adapter_) adapter_->disconnect();
}

LoginTransport FrameConnection::transport() const {
  return adapter_ ? adapter_->transport() : LoginTransport::bin;
}

void FrameConnection::didConnectToHost(const QString& host, uint16_t port) {
  if (host.isEmpty()) return authexInfo("host nill.");
  reached_ = {host, port};
}

void FrameConnection::didReadData(const QByteArray& data, int64_t tag) {
  if (tag == restTag) return finish(data);
  const auto length = ReplyFrame::restLength(data);
  if (!length) {
    authexError(data.startsWith(static_cast<char>(kStartByte)) ? "pkglen too small"
                                                               : "STX not found");
    return finish(std::nullopt);
  }
  authexInfo("Recv PkgHead seccess, pkglen = %d, recv body", *length + ReplyFrame::kHeadSize);
  adapter_->readDataToLength(*length, timeOut_, restTag);
}

void FrameConnection::finish(const std::optional<QByteArray>& rest) {
  awaitsResponse_ = false;
  // Behind a damaged head nobody knows where the next frame begins.
  if (!rest) disconnect();
  if (const auto owner = owner_.lock()) {
    owner->didReceiveFrame(rest, ReplyFrame::kHeadSize + rest.value_or("").size());
  }
}

void FrameConnection::didDisconnectWithError(const platform::Error& error) {
  awaitsResponse_ = false;
  if (const auto owner = owner_.lock()) owner->didLoseConnection(error);
}

void FrameConnection::onSocketDidDisconnect() {
  authexInfo("%@ Disconnect from Server", "tag:network");
  if (!awaitsResponse_) return;
  didDisconnectWithError({.domain = platform::kSocketErrorDomain,
                          .code = base::PhoneErrno::reset,
                          .text = "closed before the reply",
                          .details = {}});
}
