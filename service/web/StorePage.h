#pragma once

#include "service/web/Web.h"

namespace service {

/// The product's page in the app store, to which the upgrade and rating prompts lead.
extern const WebService kStorePage;

}  // namespace service
