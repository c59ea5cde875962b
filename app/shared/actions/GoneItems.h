#pragma once

#include "platform/foundation/Error.h"

namespace actions {

/// Another device has deleted the folder or file of the request, which lists may still show.
inline bool isGone(const platform::Error& error) {
  // The service's codes.
  constexpr int kNoSuchFolder = 1019;
  constexpr int kNoSuchFile = 1020;
  return error.code == kNoSuchFolder || error.code == kNoSuchFile;
}

}  // namespace actions
