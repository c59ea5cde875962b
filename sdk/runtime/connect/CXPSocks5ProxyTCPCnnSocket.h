#pragma once

#include <string>

#include "sdk/runtime/XpNetHelp.h"
#include "sdk/runtime/connect/CnnSocket.h"

/// Connects through a SOCKS5 proxy, with user name and password when there is a user name.
class CXPSocks5ProxyTCPCnnSocket final : public runtime::CnnSocket {
 public:
  explicit CXPSocks5ProxyTCPCnnSocket(XPProxy proxy) : proxy_(std::move(proxy)) {}

 private:
  enum class State { method, password, reply };

  Target ConnectTarget() const override { return {proxy_.host, proxy_.port}; }
  void Connected() override;
  void Received() override;

  void Expect(State state, size_t size);
  void SendPassword();
  void SendRequest();

  const XPProxy proxy_;
  State state_ = State::method;
  std::string response_;
  size_t expected_ = 0;
};
