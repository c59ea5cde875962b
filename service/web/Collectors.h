#pragma once

#include "service/web/Web.h"

namespace service {

/// Keeps crashes and hangs in reports/crashes and usage summaries in reports/usage. The file
/// "crash-strategy" in the cloud's folder, of "name = value" lines, changes what phones are told:
/// "enable = 0" switches capture off, other names go into the strategy's values.
extern const WebService kCrashCollector;

/// Keeps batches of analytics events in reports/events.
extern const WebService kEventCollector;

}  // namespace service
