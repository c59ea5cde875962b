#pragma once

#include "service/web/Web.h"

namespace service {

/// The page behind the tip that phones show when an upload fails for lack of space.
extern const WebService kTransferTipPage;

}  // namespace service
