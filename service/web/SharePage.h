#pragma once

#include "service/web/Web.h"

namespace service {

/// The plain pages behind a share link, for anybody who has its address.
extern const WebService kSharePage;

}  // namespace service
