#pragma once

#include <string>

#include "sdk/runtime/XpNetHelp.h"
#include "sdk/runtime/connect/CnnSocket.h"

/// Connects through an HTTP proxy with a CONNECT request: first without credentials, and again with
/// them when the proxy asks.
class CXPHttpProxyTCPCnnSocket final : public runtime::CnnSocket {
 public:
  explicit CXPHttpProxyTCPCnnSocket(XPProxy proxy) : proxy_(std::move(proxy)) {}

 private:
  enum class State { idle, asked, askedWithPassword };

  Target ConnectTarget() const override { return {proxy_.host, proxy_.port}; }
  void Connected() override;
  void Received() override;
  bool ReadReply();

  const XPProxy proxy_;
  State state_ = State::idle;
  std::string reply_;
};
