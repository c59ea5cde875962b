#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>

#include "base/net/HttpServer.h"

namespace service {

/// The fields of a form by name; they lie in the request's body. nullopt when it is no such form or
/// is cut off.
std::optional<std::map<std::string, std::string_view>> readForm(const base::HttpRequest& request);

}  // namespace service
