#pragma once

#include <memory>

#include "sdk/link/core/Alarm.h"

class QelContext;
class QelSessionManager;

/// Tries to return to TCP while the link runs over HTTP. On the SDK task.
class QelHttpModeMonitor : public std::enable_shared_from_this<QelHttpModeMonitor> {
 public:
  QelHttpModeMonitor(QelContext* context, QelSessionManager& sessions);

  void start();
  void stop() { timer_.stop(); }

 private:
  void tryTcp();

  QelContext* const context_;
  QelSessionManager& sessions_;
  qel::Alarm timer_;
};
