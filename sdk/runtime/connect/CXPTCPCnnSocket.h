#pragma once

#include "sdk/runtime/connect/CnnSocket.h"

/// Connects straight to the host.
class CXPTCPCnnSocket final : public runtime::CnnSocket {
 public:
  void SetIpAndPort2Bind(const std::string& address, uint16_t port) override;

 private:
  void Prepare(int64_t descriptor) override;
  void Connected() override { Report(true); }

  Target local_;
};
