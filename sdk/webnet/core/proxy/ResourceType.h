#pragma once

#include "platform/net/HttpClient.h"

namespace webnet {

enum class ResourceType { other, mainResource, page, script, image, styleSheet, serverPage };

/// Guessed from the end of the URL, else from the Accept header. Any thread.
ResourceType subResourceTypeForRequest(const platform::HttpRequest& request);

}  // namespace webnet
