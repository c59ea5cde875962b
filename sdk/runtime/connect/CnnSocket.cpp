#include "sdk/runtime/connect/CnnSocket.h"

namespace runtime {

bool CnnSocket::Connect(const std::string& host, uint16_t port, base::Millis timeout) {
  if (host.empty() || port == 0 || timeout <= base::Millis(0)) return false;
  target_ = {host, port};
  timeout_ = timeout;
  return Open();
}

bool CnnSocket::Open() {
  const Target server = ConnectTarget();
  const bool isIPv6 = xpnet_strtoip6(kPhoneIPv6, server.host).has_value();
  const int64_t descriptor = isIPv6 ? xpsocket_create6(XPTransport::tcp, false, kPhoneIPv6)
                                    : xpsocket_create(XPTransport::tcp);
  if (!xpsocket_isvalid(descriptor)) return false;
  events_.Attach(descriptor);
  Prepare(descriptor);
  if (maxSegment_ > 0) xpsocket_setmaxseg(descriptor, maxSegment_);
  if (xpsocket_connect(descriptor, server.host, server.port) == 0 &&
      events_.SelectEventOnce(XPEvent::kRead | XPEvent::kWrite, timeout_)) {
    return true;
  }
  events_.Close();
  return false;
}

void CnnSocket::Ask(std::string_view bytes) {
  if (xpsocket_send(Descriptor(), bytes).bytes != bytes.size()) return Report(false);
  AwaitResponse();
}

void CnnSocket::AwaitResponse() {
  if (!events_.SelectEventOnce(XPEvent::kRead, timeout_)) Report(false);
}

void CnnSocket::Report(bool ok, bool closed) {
  if (ok) {
    events_.SelectEvent(XPEvent::kAll, true);
  } else {
    events_.Close();
  }
  if (sink_) sink_->OnConnected(ok, *this, closed);
}

}  // namespace runtime
