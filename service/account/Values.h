#pragma once

#include <optional>
#include <string>

#include "service/account/Account.h"

namespace service {

/// Small values that are kept for a user under a name: settings, the password, the clipboard's
/// version.

std::optional<std::string> value(const View& account, const std::string& name);
void setValue(Account& account, const std::string& name, const std::string& value);
void removeValue(Account& account, const std::string& name);

/// 0 when missing.
int64_t numberValue(const View& account, const std::string& name);

/// What the tickets of any user are sealed with; another one after a new password.
std::string loginSealOf(const View& account, uint64_t user);
void renewLoginSeal(Account& account);

/// Of any user; the number of one who has none.
std::string nicknameOf(const View& account, uint64_t user);

}  // namespace service
