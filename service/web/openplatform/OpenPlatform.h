#pragma once

#include "service/web/Web.h"

namespace service {

/// Plays the KX open platform for one made-up user, who has no account in the cloud: settings,
/// reports, share and login pages, the API. What is posted goes to reports/openplatform.
extern const WebService kOpenPlatform;

}  // namespace service
