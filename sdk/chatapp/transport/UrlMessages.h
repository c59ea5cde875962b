#pragma once

#include "platform/foundation/text/Url.h"
#include "sdk/chatapp/GXApiObject.h"

/// The requests and responses that travel in a URL alone. Any thread.
namespace chatapp {

/// What follows the chat app's URL for this app; null when the request breaks a limit.
QString authUrl(const SendAuthReq& request);
QString profileUrl(const JumpToBizProfileReq& request);
QString bizWebviewUrl(const JumpToBizWebviewReq& request);
QString cardPackageUrl(const AddCardToGXCardPackageReq& request);

/// The values stay percent-encoded.
SendAuthResp authResponse(const platform::Url& url);
AddCardToGXCardPackageResp cardPackageResponse(const platform::Url& url);

}  // namespace chatapp
