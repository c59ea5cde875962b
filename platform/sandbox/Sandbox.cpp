#include "platform/sandbox/Sandbox.h"

#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <cstring>
#include <vector>

#include "base/Log.h"
#include "base/Process.h"
#include "base/Text.h"

namespace platform {
namespace {

/// 2 GiB for each process: a small file can unpack to any size.
constexpr const char* kMemoryLimit = "ulimit -d 2097152; ";

constexpr std::string_view kIsolation =
    "bwrap --unshare-all --cap-drop ALL --clearenv "
    "--setenv HOME /tmp --setenv PATH /usr/bin --setenv LANG C.UTF-8 --chdir /tmp "
    "--symlink usr/bin /bin --symlink usr/lib /lib --symlink usr/lib64 /lib64 "
    "--proc /proc --dev /dev --size 1073741824 --tmpfs /tmp";

/// The office suite aborts when its user has no name.
constexpr const char* kVisible[] = {
    "/usr",           "/etc/alternatives", "/etc/fonts",           "/etc/ld.so.cache",
    "/etc/passwd",    "/etc/libreoffice",  "/var/lib/libreoffice", "/var/cache/fontconfig",
    "/etc/localtime", "/etc/timezone",
};

struct JobsEnd {
  std::atomic<bool> hasCome = false;
};

/// True when the pipe has ended within the job's limits. Bubblewrap holds it open to its own end.
bool copyOutput(int pipe, const SandboxJob& job, const base::File& output) {
  const int64_t deadlineUs = base::clock().monotonicUs() + job.timeLimit.count() * 1000;
  int64_t left = job.mostOutputBytes;
  char piece[65'536];
  while (base::clock().monotonicUs() < deadlineUs && (!job.isWanted || job.isWanted()) &&
         !areSandboxJobsEnded()) {
    pollfd readable{.fd = pipe, .events = POLLIN, .revents = 0};
    if (poll(&readable, 1, kSandboxPollMs) <= 0) continue;
    const ssize_t count = read(pipe, piece, sizeof(piece));
    if (count <= 0) return count == 0;
    left -= count;
    if (left < 0 || !output.write({piece, static_cast<size_t>(count)})) return false;
  }
  return false;
}

}  // namespace

std::optional<ChildProcess> ChildProcess::start(std::vector<std::string> command, int input,
                                                int output) {
  std::vector<char*> arguments;
  for (std::string& word : command) arguments.push_back(word.data());
  arguments.push_back(nullptr);
  posix_spawn_file_actions_t files;
  posix_spawn_file_actions_init(&files);
  posix_spawn_file_actions_adddup2(&files, input, STDIN_FILENO);
  posix_spawn_file_actions_adddup2(&files, output, STDOUT_FILENO);
  posix_spawn_file_actions_addopen(&files, STDERR_FILENO, "/dev/null", O_WRONLY, 0);
  posix_spawn_file_actions_addclosefrom_np(&files, STDERR_FILENO + 1);
  // A session has no terminal to type into, and its processes can be ended together.
  posix_spawnattr_t attributes;
  posix_spawnattr_init(&attributes);
  posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSID | POSIX_SPAWN_SETSIGMASK);
  // Some of our threads leave signals to others; a command has nobody else.
  sigset_t none;
  sigemptyset(&none);
  posix_spawnattr_setsigmask(&attributes, &none);
  // The first process of a sandbox is bubblewrap's own, and /proc shows its environment.
  char* environment[] = {nullptr};
  pid_t child = 0;
  const int error =
      posix_spawnp(&child, arguments[0], &files, &attributes, arguments.data(), environment);
  posix_spawnattr_destroy(&attributes);
  posix_spawn_file_actions_destroy(&files);
  if (error == 0) return ChildProcess(child);
  base::logError("sandbox", "cannot start " + command[0] + ": " + std::strerror(error));
  return std::nullopt;
}

ChildProcess::~ChildProcess() {
  if (id_ == 0) return;
  kill(-id_, SIGKILL);
  succeeds();
}

bool ChildProcess::succeeds() {
  int status = -1;
  while (waitpid(id_, &status, 0) < 0 && errno == EINTR) {
  }
  id_ = 0;
  return status == 0;
}

std::vector<std::string> sandboxed(const std::vector<std::string>& command,
                                   const std::filesystem::path& file, const std::string& name) {
  std::vector<std::string> words;
  for (const std::string_view word : base::split(kIsolation, ' ')) words.emplace_back(word);
  for (const char* path : kVisible) words.insert(words.end(), {"--ro-bind-try", path, path});
  words.insert(words.end(), {"--ro-bind", file, "/in/" + name, "--remount-ro", "/"});
  words.insert(words.end(), command.begin(), command.end());
  return words;
}

void endSandboxJobs() {
  base::shared<JobsEnd>()->hasCome = true;
}

bool areSandboxJobsEnded() {
  return base::shared<JobsEnd>()->hasCome;
}

bool runInSandbox(const SandboxJob& job, const base::File& output) {
  const auto nothing = base::File::open("/dev/null", base::FileMode::read);
  int ends[2];
  if (!nothing || pipe2(ends, O_CLOEXEC) != 0) return false;
  auto command = sandboxed({"sh", "-c", kMemoryLimit + job.script}, job.input, job.inputName);
  command.insert(command.begin() + 1, "--die-with-parent");  // the parent is this thread
  auto child = ChildProcess::start(command, nothing->descriptor(), ends[1]);
  close(ends[1]);
  const bool isWhole = child && copyOutput(ends[0], job, output);
  close(ends[0]);
  return isWhole && child->succeeds();
}

}  // namespace platform
