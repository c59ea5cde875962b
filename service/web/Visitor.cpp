#include "service/web/Visitor.h"

#include "base/Text.h"
#include "service/access/AccessServer.h"

namespace service {
namespace {

/// Empty when there is none.
std::string cookieIn(const base::HttpRequest& request, std::string_view name) {
  const std::string all = request.header("Cookie");
  for (std::string_view each : base::split(all, ';')) {
    each = base::trim(each);
    if (each.starts_with(name) && each.substr(name.size()).starts_with('=')) {
      return std::string(each.substr(name.size() + 1));
    }
  }
  return {};
}

}  // namespace

std::optional<TicketLogin> visitorOf(const AccessServer& access, const base::HttpRequest& request) {
  const auto visitor =
      access.holderOf(cookieIn(request, "access_token"), cookieIn(request, "openid"));
  return visitor ? visitor : access.holderOfWebTicket(cookieIn(request, "skey"));
}

}  // namespace service
