#pragma once

#include "service/web/Web.h"

namespace service {

/// The pictures of the cloud's own notices: behind the welcome, and beside the tip for a full disk.
extern const WebService kProductPictures;

}  // namespace service
