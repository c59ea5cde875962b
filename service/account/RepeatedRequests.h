#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "service/account/Account.h"

namespace service {

/// Whether a client may name something so: as the cloud names things itself.
bool isName(std::string_view text);

/// A request that its client may send again, since the response can be lost. What would then be
/// there twice is done once, and answered twice. The name that the client has given it is its
/// idempotency key.
class RepeatedRequest {
 public:
  /// Nullopt when it has no name.
  static std::optional<RepeatedRequest> of(uint32_t command, const std::string& request);

  std::optional<std::string> earlierAnswer(const View& account) const;
  void keepAnswer(Account& account, const std::string& answer) const;

 private:
  explicit RepeatedRequest(std::string id) : id_(std::move(id)) {}

  std::string id_;
};

}  // namespace service
