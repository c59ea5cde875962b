#pragma once

#include <functional>
#include <string>

#include "base/Clock.h"
#include "base/Files.h"

namespace platform {

/// A shell script that works on one untrusted file. It runs under bubblewrap, without network or
/// environment. It sees the system's programs and fonts and that file, and can write only to a
/// /tmp of its own and to its standard output. Its memory is limited.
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

/// Appends the script's output to the file. True when it has ended well and within its limits;
/// none of its processes is left either way. Blocks; any thread.
bool runInSandbox(const SandboxJob& job, const base::File& output);

}  // namespace platform
