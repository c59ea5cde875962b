#pragma once

#include "platform/foundation/NotificationCenter.h"

namespace webnet {

/// Tells the rest of the library of each network change while the app is in the foreground. Shared;
/// main thread.
class RXNetWorkManager {
 public:
  /// Passes the present network on, and watches it from now on.
  void checkNetwork();
  void enterBackground() { observer_.removeAll(); }

 private:
  platform::Observer observer_;
};

}  // namespace webnet
