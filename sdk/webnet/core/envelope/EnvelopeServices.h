#pragma once

#include <cstdint>

/// The three calls of the envelope server. Each stores its response on the main thread; a failed
/// call leaves what was stored in force. Any thread.
namespace webnet {

namespace NrvGuidService {
void getGuidWithTrigeredType(int64_t trigger);
}

namespace NrvRouteIpListService {
/// The endpoints for the present network.
void getRouteIpList();
}  // namespace NrvRouteIpListService

namespace NrvDomainWhiteListService {
/// The report, proxy and force-proxy lists.
void getDomainWhiteList();
}  // namespace NrvDomainWhiteListService

}  // namespace webnet
