#pragma once

#include <cstdint>

#include "service/account/Cloud.h"

namespace service {

/// Puts some of the user's pictures into a picture group, and others into an album that the user
/// shares with a friend, who adds pictures, a comment and a like. Running it again doubles nothing.
void addSampleSharing(Cloud& cloud, uint64_t user, uint64_t friendUser);

}  // namespace service
