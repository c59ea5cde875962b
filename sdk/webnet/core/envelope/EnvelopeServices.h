#pragma once

#include "sdk/webnet/wire/Structures.h"

/// The three calls of the envelope server. Each stores its response on the main thread; a failed
/// call leaves what was stored in force. Any thread.
namespace webnet {

/// Hears the response once it is stored, on the main thread; nullopt and 0 after a failure.
template <class Response>
using EnvelopeCompletion = std::function<void(const std::optional<Response>&, int returnCode)>;

namespace NrvGuidService {
void getGuidWithTrigeredType(int64_t trigger, EnvelopeCompletion<NrvGuidRsp> completion = {});
}

namespace NrvRouteIpListService {
/// The endpoints for the present network.
void getRouteIpList(EnvelopeCompletion<NrvRouteIPListRsp> completion = {});
}  // namespace NrvRouteIpListService

namespace NrvDomainWhiteListService {
/// The report, proxy and force-proxy lists.
void getDomainWhiteList(EnvelopeCompletion<NrvDomainWhiteListRsp> completion = {});
}  // namespace NrvDomainWhiteListService

}  // namespace webnet
