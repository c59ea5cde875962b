#pragma once

#include "service/web/Web.h"

namespace service {

/// The page on which a user authorises an office app, and its agreement. The code that the page
/// gives is random and opens nothing: this cloud has no token endpoint for office apps.
extern const WebService kOfficePages;

}  // namespace service
