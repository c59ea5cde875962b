#pragma once

#include "base/Executor.h"

namespace base {

/// The main executor of programs without a window: runs the posted blocks on the thread that calls
/// run(). Make it first thing in main(), on that thread.
class MainLoop {
 public:
  MainLoop();
  ~MainLoop();

  /// Returns after quit().
  void run();
  /// Any thread.
  void quit();

 private:
  class Loop;
  std::shared_ptr<Loop> loop_;
};

}  // namespace base
