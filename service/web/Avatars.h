#pragma once

#include "service/web/Web.h"

namespace service {

/// The picture of each user: the first letter of their name, or the end of their phone number, on a
/// colour of their own.
extern const WebService kAvatars;

}  // namespace service
