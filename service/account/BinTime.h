#pragma once

#include <cstdint>

#include "service/account/Account.h"

namespace service {

/// Lets the entries of the user's recycle bin age. Call it before each look into the bin, and
/// whenever something is thrown away: the clock may be set right after that. Returns the time of an
/// earlier call, at least a day ago; what was not overdue by then has to stay.
int64_t passBinTime(Account& account, int64_t now);

}  // namespace service
