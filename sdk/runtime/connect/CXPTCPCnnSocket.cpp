#include "sdk/runtime/connect/CXPTCPCnnSocket.h"

#include "sdk/runtime/XpLog.h"

void CXPTCPCnnSocket::SetIpAndPort2Bind(const std::string& address, uint16_t port) {
  local_ = {address, port};
}

void CXPTCPCnnSocket::Prepare(int64_t descriptor) {
  if (local_.host.empty() || xpsocket_bind(descriptor, local_.host, local_.port)) return;
  xpsyslog(XPLogLevel::error, "unnamed", __LINE__,
           "CXPTCPCnnSocket::Connect xpsocket_bind failed.");
}
