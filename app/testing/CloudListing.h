#pragma once

#include <string>

#include "app/testing/World.h"

namespace app::testing {

/// What the service holds in a folder, sorted and on one line: "a.txt* b.txt sub/". A star marks a
/// favourite. An empty key is the user's root.
std::string cloudListing(World& world, const std::string& folder = {});

}  // namespace app::testing
