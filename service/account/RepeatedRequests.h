#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "service/account/Account.h"

namespace service {

/// A client sends a request again when its connection breaks before the answer. What would then be
/// there twice is done once, and answered twice. Lasts for as long as clients try.

/// Whether a client may name something so: as the cloud names things itself.
bool isName(std::string_view text);

std::optional<std::string> earlierAnswer(const Account& account, const std::string& requestId);
void keepAnswer(const Account& account, const std::string& requestId, const std::string& answer);

}  // namespace service
