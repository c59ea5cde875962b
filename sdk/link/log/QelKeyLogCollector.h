#pragma once

#include <deque>
#include <mutex>
#include <string>

#include "sdk/link/core/QelKeyLog.h"

class QelContext;

/// The key events of the current connection attempt and the last four requests, with what a person
/// needs to read them. Any thread.
class QelKeyLogCollector final : public QelKeyLog {
 public:
  explicit QelKeyLogCollector(QelContext* context) : context_(context) {}

  void traceSession(const std::string& event) override;
  void traceRequest(const std::string& request) override;
  void clearLog() override;
  std::string keyLog() override;

 private:
  QelContext* const context_;
  std::mutex mutex_;
  std::string session_;
  std::deque<std::string> requests_;
};
