#pragma once

#include "service/web/Web.h"

namespace service {

/// The page on which a user authorises an office app, its agreement, and the documents for the apps
/// that have been authorised.
extern const WebService kOfficePages;

}  // namespace service
