#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "service/account/Account.h"

namespace service {

/// Whether a client may name something so: as the cloud names things itself.
bool isName(std::string_view text);

/// A request that its client may send again, since the answer can be lost. What would then be there
/// twice is done once, and answered twice. Its connection resends it with the same number; a person
/// who tries again does so under the name that the client has given it.
class RepeatedRequest {
 public:
  /// `command` as it came: a sender that may repeat its requests puts their numbers before it.
  /// Nullopt when there is neither number nor name.
  static std::optional<RepeatedRequest> of(const std::string& command, uint32_t number,
                                           const std::string& request);

  std::optional<std::string> earlierAnswer(const View& account) const;
  void keepAnswer(Account& account, const std::string& answer) const;

 private:
  RepeatedRequest(const std::string& identity, int64_t rememberedMs);

  std::string id_;
  int64_t rememberedMs_;
};

}  // namespace service
