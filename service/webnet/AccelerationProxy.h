#pragma once

#include "base/net/HttpServer.h"

namespace service {

/// The web view library's proxy: serves connections of cleartext HTTP/2. It opens none of its own;
/// `answer` gets the requests, side by side, whose Host header is the authority that the phone
/// asked for.
base::LoopbackServer::Handler accelerationProxy(
    std::function<base::HttpResponse(const base::HttpRequest&)> answer);

}  // namespace service
