#pragma once

#include <optional>

#include "base/net/HttpServer.h"
#include "service/tickets/Tickets.h"

namespace service {

class AccessServer;

/// Who looks at a page, by the login cookies that the client gives to its web views. nullopt for a
/// stranger. Any thread.
std::optional<TicketLogin> visitorOf(const AccessServer& access, const base::HttpRequest& request);

}  // namespace service
