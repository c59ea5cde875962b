#pragma once

#include <memory>
#include <string>
#include <vector>

#include "base/Clock.h"
#include "base/net/LoopbackServer.h"
#include "platform/sandbox/Sandbox.h"

namespace platform {

/// One of our own programs that reads untrusted files: they can be made to crash, hang or take over
/// what reads them. It runs in a sandbox where the machine has one, and ends with this object. One
/// thread at a time.
class ReaderProcess {
 public:
  /// Null when it cannot be started. The program finds the input at its standard input and us at
  /// its standard output, to which it first writes one byte.
  static std::unique_ptr<ReaderProcess> start(const std::string& program,
                                              const std::vector<std::string>& arguments, int input,
                                              base::Millis limit);

  /// From now on.
  void setLimit(base::Millis limit) { limit_ = limit; }
  /// For questions.
  base::Connection& connection() const { return *connection_; }
  /// The next part of its answer. False when it has ended or is silent for longer than the
  /// limit, and soon after endSandboxJobs().
  bool read(void* to, size_t size) const;

 private:
  ReaderProcess(std::unique_ptr<base::Connection> connection, ChildProcess process,
                base::Millis limit)
      : connection_(std::move(connection)), process_(std::move(process)), limit_(limit) {}

  const std::unique_ptr<base::Connection> connection_;
  const ChildProcess process_;
  base::Millis limit_;
};

}  // namespace platform
