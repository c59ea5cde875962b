#pragma once

#include <string>

/// The key events of the current connection attempt and the last requests, for a person to read.
/// QelKeyLogCollector implements it. Any thread.
class QelKeyLog {
 public:
  virtual ~QelKeyLog() = default;

  /// The text ends its own line.
  virtual void traceSession(const std::string& event) = 0;
  virtual void traceRequest(const std::string& request) = 0;
  virtual void clearLog() = 0;
  virtual std::string keyLog() = 0;
};
