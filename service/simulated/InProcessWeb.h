#pragma once

#include "platform/net/HttpClient.h"

namespace service {

class Web;

/// Carries one request of a simulated program to the web services, and their response back, each
/// after a moment. Without a network it fails as a real one does.
std::shared_ptr<platform::HttpCall> callWeb(std::shared_ptr<const Web> web,
                                            const platform::HttpRequest& request,
                                            platform::HttpEvents events,
                                            const platform::Queue& queue);

}  // namespace service
