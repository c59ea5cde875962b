#pragma once

#include <QSocketNotifier>
#include <memory>

namespace platform {

/// Turns SIGTERM, SIGINT and SIGHUP into an orderly end: the application hears that it will
/// terminate, then Qt's event loop quits. Without it every such end would look like a crash at the
/// next start. Make one on the main thread, after Qt's application object.
class TerminationSignals {
 public:
  /// Before any other thread is started, so that all of them leave these signals to us.
  static void block();

  TerminationSignals();
  ~TerminationSignals();

 private:
  int descriptor_ = -1;
  std::unique_ptr<QSocketNotifier> notifier_;
};

}  // namespace platform
