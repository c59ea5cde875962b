#pragma once

#include "sdk/login/facade/channel/AuthexRegisterSdk_v2.h"

/// How each step of a registration ends, told on main. Held weakly.
using QelRegisterCallBackProtocol = AuthexRegisterCallBackProtocol_v2;

/// The login SDK's registration as the app uses it; the steps are reached through the arrow:
/// `registration->registerCheckAccount(...)`. Any thread.
class NewQelRegisterSdk {
 public:
  NewQelRegisterSdk(uint32_t appid, const std::weak_ptr<QelRegisterCallBackProtocol>& delegate)
      : steps_(std::make_shared<AuthexRegisterSdk_v2>(kCountry, kLanguage, appid, delegate)) {}

  AuthexRegisterSdk_v2* operator->() const { return steps_.get(); }

 private:
  static constexpr uint8_t kCountry = 86;
  static constexpr uint8_t kLanguage = 2;

  const std::shared_ptr<AuthexRegisterSdk_v2> steps_;
};
