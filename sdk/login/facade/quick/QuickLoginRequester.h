#pragma once

#include "sdk/login/facade/AuthexSdk_v2.h"
#include "sdk/login/facade/quick/QuickLoginPackage.h"

/// The side of a quick login that wants to be logged in: makes the request and takes in the answer,
/// which may come after a restart. On the login queue.
class QuickLoginRequester {
 public:
  explicit QuickLoginRequester(AuthexPlatformInfo& platform) : platform_(platform) {}

  /// The link to open; invalid when there can be none. The request is open from now on.
  platform::Url makeRequest(uint32_t appid, uint32_t subAppid, const QString& ownScheme,
                            int useApp) const;
  /// These two from any thread.
  bool isRequestOpen() const;
  void setRequestOpen(bool isOpen) const;
  AuthexSdk_v2::QuickLoginResult takeResponse(const platform::Url& answer, bool userAgreed) const;

 private:
  /// The account that can log in from now on, 0 when the package has none.
  std::optional<uint64_t> store(const QuickLoginPackage& package) const;

  AuthexPlatformInfo& platform_;
};
