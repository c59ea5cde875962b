#pragma once

#include "sdk/openplatform/objects/KXApiMessage.h"

/// The messenger's limits. A check that fails logs why. Main thread.
namespace openplatform {

/// Title, description and the limits of the object's kind.
bool checkMessage(const KXApiMessage& message);

}  // namespace openplatform
