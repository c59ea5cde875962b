#pragma once

#include <cstdint>
#include <optional>

#include "base/net/HttpServer.h"

namespace service {

class AccessServer;

/// Who looks at a page, by the login cookies that the client gives to its web views. nullopt for a
/// stranger. Any thread.
std::optional<uint64_t> visitorOf(const AccessServer& access, const base::HttpRequest& request);

}  // namespace service
