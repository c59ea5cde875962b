#pragma once

#include <cstdint>

/// How a session tells its owner that it stands or has ended. The numbers travel in reports.
enum class QelSessionResult : int32_t {
  Success = 0,
  ConnectFail = 4,
  InvalidAddress = 8,
  HandshakeFail = 10,
  HandshakeTimeout = 11,
  DnsFail = 17,
  /// It stood before.
  Disconnect = 100,
};
