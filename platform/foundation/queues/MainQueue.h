#pragma once

#include <memory>

#include "base/Executor.h"

namespace platform {

/// Makes Qt's event loop the main executor. Make it right after the application object, on the main
/// thread, and keep it as long. Blocks stand in a list of our own, drained by one posted event:
/// what was there when the drain began runs, then the loop may paint.
class MainQueue {
 public:
  MainQueue();
  ~MainQueue();

 private:
  class Loop;
  std::shared_ptr<Loop> loop_;
};

}  // namespace platform
