#pragma once

#include <QSocketNotifier>
#include <memory>

namespace platform {

/// Turns SIGTERM, SIGINT and SIGHUP into an orderly end: the application hears that it will
/// terminate, then Qt's event loop quits. Without it every such end would look like a crash at the
/// next start. Make one on the main thread, before any other thread is started.
class TerminationSignals {
 public:
  TerminationSignals();
  ~TerminationSignals();

 private:
  int descriptor_ = -1;
  std::unique_ptr<QSocketNotifier> notifier_;
};

}  // namespace platform
