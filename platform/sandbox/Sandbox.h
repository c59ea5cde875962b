#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "base/Clock.h"
#include "base/Files.h"

namespace platform {

/// A command that works on untrusted data. It inherits no environment and no other descriptors than
/// its input and output. Any thread.
class ChildProcess {
 public:
  /// Nullopt when it cannot be started.
  static std::optional<ChildProcess> start(std::vector<std::string> command, int input, int output);
  ChildProcess(ChildProcess&& other) noexcept : id_(std::exchange(other.id_, 0)) {}
  /// Ends it with all processes that it has started.
  ~ChildProcess();

  /// Blocks until it has ended by itself; true when it says that all went well.
  bool succeeds();

 private:
  explicit ChildProcess(int id) : id_(id) {}
  int id_;
};

/// The command, put under bubblewrap: without network, it sees the system's programs and fonts and
/// one file, as /in/NAME, and can write only to a /tmp of its own.
std::vector<std::string> sandboxed(const std::vector<std::string>& command,
                                   const std::filesystem::path& file, const std::string& name);

/// A shell script that works on one untrusted file in a sandbox, with limited memory.
struct SandboxJob {
  std::string script;
  std::filesystem::path input;
  /// The script finds the input under this name in /in.
  std::string inputName;
  base::Millis timeLimit{120'000};
  int64_t mostOutputBytes = 512 << 20;
  /// Asked now and then; false ends the job.
  std::function<bool()> isWanted = {};
};

/// The program ends: all jobs fail at once, and so do those that would begin.
void endSandboxJobs();
bool areSandboxJobsEnded();
/// How long a wait for a job may last before it asks that again.
inline constexpr int kSandboxPollMs = 100;

/// Appends the script's output to the file. True when it has ended well and within its limits;
/// none of its processes is left either way. Blocks; any thread.
bool runInSandbox(const SandboxJob& job, const base::File& output);

}  // namespace platform
