#pragma once

#include "base/Process.h"
#include "platform/foundation/queues/Queue.h"

namespace tolm {

/// The crash reporter's serial queue. The handling of a crash never needs it.
inline const platform::Queue& queue() {
  struct Holder {
    const platform::Queue queue{QStringLiteral("tolm")};
  };
  return base::shared<Holder>()->queue;
}

}  // namespace tolm
