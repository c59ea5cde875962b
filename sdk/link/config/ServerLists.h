#pragma once

#include <string>
#include <vector>

#include "sdk/link/config/IpInfo.h"
#include "sdk/link/config/QelStrategyCenter.h"

/// The lists that the server sends as JSON. Text that is none changes nothing.

/// Replaces all strategies, also by none.
void parseStrategyFromJson(const std::string& text, QelStrategyCenter& center);
/// Replaces the list when at least one address came.
void parseIpListFromJson(const std::string& text, QelIpType type, std::vector<IpInfo>& list);
