#pragma once

#include "platform/foundation/Error.h"
#include "sdk/openplatform/http/APIResponse.h"

enum class MWOpenSDKError {
  unsupportedAPI = -2,
  success = 0,
  unknown,
  userCancel,
  reLogin,
  operationDeny,
  network,
  url,
  dataParse,
  param,
  timeout,
  security,
  io,
  server,
  webPage,
  userHeadPicLarge = 0x10000,
};

/// Turns the codes of the server and of the network into the SDK's own, with their texts. Any
/// thread.
class MWOpenSDKErrorUtil {
 public:
  /// Sets detail code and message. A code without a message becomes `unknown`.
  static APIResponse apiResponseFromErrorCode(MWOpenSDKError code, int retCode = 0);
  /// Of a failed exchange.
  static APIResponse apiResponse(const platform::Error& error);
  /// Detail code and message by the answer's "ret"; unchanged when there is none.
  static APIResponse apiResponseConvert(APIResponse response);
};
