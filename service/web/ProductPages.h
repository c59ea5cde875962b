#pragma once

#include "service/web/Web.h"

namespace service {

/// The fixed pages to which phones lead: help, activity, store pages, tips, a sample article. One
/// table holds them all.
extern const WebService kProductPages;

}  // namespace service
