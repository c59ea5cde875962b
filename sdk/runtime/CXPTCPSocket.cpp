#include "sdk/runtime/CXPTCPSocket.h"

namespace {
constexpr int kBoth = XPEvent::kRead | XPEvent::kWrite;
}

CXPTCPSocket::CXPTCPSocket(CXPITCPSocketSink* sink) : events_(this), sink_(sink) {}

bool CXPTCPSocket::Attach(int64_t descriptor) {
  events_.Attach(descriptor);
  // Somebody waits for an answer to most of what is sent: small pieces must not be held back.
  xpsocket_setnodelay(descriptor, true);
  return events_.SelectEvent(kBoth, false);
}

XPTransfer CXPTCPSocket::Send(std::string_view bytes) {
  events_.SelectEvent(kBoth, false);
  return xpsocket_send(NativeSocket(), bytes);
}

XPTransfer CXPTCPSocket::Recv(char* buffer, size_t size) {
  return xpsocket_recv(NativeSocket(), buffer, size);
}

void CXPTCPSocket::OnRecv() {
  if (sink_) sink_->OnRecv(*this);
}
void CXPTCPSocket::OnSend() {
  if (sink_) sink_->OnSend(*this);
}
void CXPTCPSocket::OnClose() {
  if (sink_) sink_->OnClose(*this);
}
