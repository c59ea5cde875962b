#pragma once

#include <functional>
#include <string>

#include "sdk/link/request/IdentityRequests.h"
#include "sdk/link/request/TicketRequests.h"

namespace qel {

/// The ends of login requests, handed to callables. `ifCurrent` drops those that belong to an
/// earlier login. On the SDK task.
struct LoginStepCallback {
  std::function<void(const std::function<void()>&)> ifCurrent;
  std::function<void(const QelErrorInfos&)> failure;

 protected:
  void failed(const QelErrorInfos& error) const {
    ifCurrent([&] { failure(error); });
  }
};

struct LogoutCallback final : QelLogoutCallback, LoginStepCallback {
  std::function<void()> success;

  void didLogoutSuccess() override { ifCurrent(success); }
  void didLogoutFail(const QelErrorInfos& error) override { failed(error); }
};

struct B2Callback final : QelGetB2Callback, LoginStepCallback {
  std::function<void(const std::string& suid, const std::string& b2, const std::string& b2Key)>
      success;

  void didB2LoginSuccess(const std::string& suid, const std::string& b2,
                         const std::string& b2Key) override {
    ifCurrent([&] { success(suid, b2, b2Key); });
  }
  void didB2LoginFail(const QelErrorInfos& error) override { failed(error); }
};

struct UidCallback final : QelGetUidCallback, LoginStepCallback {
  std::function<void(const QelLoginInfo&)> success;

  void didGetUidSuccess(const QelLoginInfo& info) override {
    ifCurrent([&] { success(info); });
  }
  void didGetUidFail(const QelErrorInfos& error) override { failed(error); }
};

struct WidCallback final : QelGetWidCallback, LoginStepCallback {
  std::function<void(int64_t wid, const std::string& b2, const std::string& b2Key)> success;

  void didGetWidSuccess(int64_t wid, const std::string& b2, const std::string& b2Key) override {
    ifCurrent([&] { success(wid, b2, b2Key); });
  }
  void didGetWidFail(const QelErrorInfos& error) override { failed(error); }
};

struct TokenCallback final : QelGetTokenCallback, LoginStepCallback {
  std::function<void(const std::string& token, int64_t expireTime)> success;

  void didGetTokenSuccess(const std::string& token, int64_t expireTime) override {
    ifCurrent([&] { success(token, expireTime); });
  }
  void didGetTokenFail(const QelErrorInfos& error) override { failed(error); }
};

}  // namespace qel
