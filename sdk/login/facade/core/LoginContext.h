#pragma once

#include <atomic>
#include <memory>

#include "sdk/login/engine/TlvStore.h"
#include "sdk/login/facade/channel/ProcessLogReport.h"
#include "sdk/login/store/device/AuthexPlatformInfo.h"

class AuthexSdk_v2;

/// What all sessions of one facade share. On the login queue; the numbers are read from any thread.
struct LoginContext {
  const std::weak_ptr<AuthexSdk_v2> facade;
  const std::shared_ptr<AuthexPlatformInfo> platform = AuthexPlatformInfo::shared();
  const std::shared_ptr<ProcessLogReport> processLog = std::make_shared<ProcessLogReport>();
  /// Settings that go to the next session that is handed out.
  TlvList basicInfoTlvStore{};

  std::atomic<uint32_t> subAppid = 1;
  std::atomic<uint32_t> dwFailedCount = 0;
  /// Of the latest reply to any session.
  std::atomic<uint8_t> replyCode = 0;
  std::atomic<int> replyActionType = 0;
};
