#pragma once

#include <string>
#include <vector>

#include "sdk/link/config/IpInfo.h"
#include "sdk/link/config/QelStrategyCenter.h"

/// The lists that the server sends as JSON. Invalid text changes nothing.

/// Replaces all strategies, also by an empty list.
void parseStrategyFromJson(const std::string& text, QelStrategyCenter& center);
/// Replaces the list when at least one address came.
void parseIpListFromJson(const std::string& text, QelIpType type, std::vector<IpInfo>& list);
