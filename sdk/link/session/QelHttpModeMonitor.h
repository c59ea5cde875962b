#pragma once

#include <memory>

#include "sdk/link/core/Alarm.h"

class QelContext;

/// Tries to return to TCP while the link runs over HTTP. On the SDK task.
class QelHttpModeMonitor : public std::enable_shared_from_this<QelHttpModeMonitor> {
 public:
  explicit QelHttpModeMonitor(QelContext* context);

  void start();
  void stop() { timer_.stop(); }

 private:
  void tryTcp();

  QelContext* const context_;
  qel::Alarm timer_;
};
