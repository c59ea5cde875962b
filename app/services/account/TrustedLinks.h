#pragma once

#include "platform/foundation/text/Url.h"

namespace account {

/// For links that come from outside or from server content. Fills in "${clientuin}" when the host
/// lies in one of the service's own domains, and "${clientkey}" when the link is https as well. Any
/// other link comes back unchanged. Waits for the login queue.
platform::Url withUserStateIfTrusted(const platform::Url& link);

}  // namespace account
