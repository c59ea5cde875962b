#pragma once

#include "service/web/Web.h"

namespace service {

/// Campaigns, from the folder "operations" in the cloud's folder; a missing file is an empty board.
/// Phones go on showing the splash that they have until its "end": to take it back, set that to a
/// time that has passed, and leave the file there.
///
///   BOARD.json   the items of a strategy board, as a list: 2491.json for the rating prompt
///   splash.json  the splash: "id", "picture" (a file beside it), "link", "milliseconds", and
///                "start" and "end" in seconds since 1970
///
/// The counts that phones report of a splash are kept in reports/splash.
extern const WebService kOperations;

}  // namespace service
