#pragma once

#include "service/web/Web.h"

namespace service {

/// The fixed pages behind the Me tab: help, the activity, the download page of invitations and the
/// guide to the contacts app.
extern const WebService kProductPages;

}  // namespace service
