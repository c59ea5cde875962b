#include "platform/documents/Sandbox.h"

#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstring>
#include <vector>

#include "base/Log.h"
#include "base/Text.h"

namespace platform {
namespace {

constexpr int kPollMs = 100;
/// 2 GiB for each process: a small file can unpack to any size.
constexpr const char* kMemoryLimit = "ulimit -d 2097152; ";

constexpr std::string_view kIsolation =
    "bwrap --unshare-all --die-with-parent --new-session --cap-drop ALL --clearenv "
    "--setenv HOME /tmp --setenv PATH /usr/bin --setenv LANG C.UTF-8 --chdir /tmp "
    "--symlink usr/bin /bin --symlink usr/lib /lib --symlink usr/lib64 /lib64 "
    "--proc /proc --dev /dev --size 1073741824 --tmpfs /tmp";

/// The office suite aborts when its user has no name.
constexpr const char* kVisible[] = {
    "/usr",        "/etc/alternatives", "/etc/fonts",           "/etc/ld.so.cache",
    "/etc/passwd", "/etc/libreoffice",  "/var/lib/libreoffice", "/var/cache/fontconfig",
};

std::vector<std::string> commandFor(const SandboxJob& job) {
  std::vector<std::string> command;
  for (const std::string_view word : base::split(kIsolation, ' ')) command.emplace_back(word);
  for (const char* path : kVisible) command.insert(command.end(), {"--ro-bind-try", path, path});
  command.insert(command.end(), {"--ro-bind", job.input, "/in/" + job.inputName, "--remount-ro",
                                 "/", "sh", "-c", kMemoryLimit + job.script});
  return command;
}

/// Nullopt when it cannot be started.
std::optional<pid_t> spawn(std::vector<std::string> command, int output) {
  std::vector<char*> arguments;
  for (std::string& word : command) arguments.push_back(word.data());
  arguments.push_back(nullptr);
  posix_spawn_file_actions_t files;
  posix_spawn_file_actions_init(&files);
  posix_spawn_file_actions_adddup2(&files, output, STDOUT_FILENO);
  posix_spawn_file_actions_addopen(&files, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
  posix_spawn_file_actions_addopen(&files, STDERR_FILENO, "/dev/null", O_WRONLY, 0);
  posix_spawn_file_actions_addclosefrom_np(&files, STDERR_FILENO + 1);
  // The first process of the sandbox is bubblewrap's own, and /proc shows its environment.
  char* environment[] = {nullptr};
  pid_t child = 0;
  const int error =
      posix_spawnp(&child, arguments[0], &files, nullptr, arguments.data(), environment);
  posix_spawn_file_actions_destroy(&files);
  if (error == 0) return child;
  base::logError("sandbox", std::string("cannot start bwrap: ") + std::strerror(error));
  return std::nullopt;
}

/// True when the pipe has ended within the job's limits. Bubblewrap holds it open to its own end.
bool copyOutput(int pipe, const SandboxJob& job, const base::File& output) {
  const int64_t deadlineUs = base::clock().monotonicUs() + job.timeLimit.count() * 1000;
  int64_t left = job.mostOutputBytes;
  char piece[65'536];
  while (base::clock().monotonicUs() < deadlineUs && (!job.isWanted || job.isWanted())) {
    pollfd readable{.fd = pipe, .events = POLLIN, .revents = 0};
    if (poll(&readable, 1, kPollMs) <= 0) continue;
    const ssize_t count = read(pipe, piece, sizeof(piece));
    if (count <= 0) return count == 0;
    left -= count;
    if (left < 0 || !output.write({piece, static_cast<size_t>(count)})) return false;
  }
  return false;
}

}  // namespace

bool runInSandbox(const SandboxJob& job, const base::File& output) {
  int ends[2];
  if (pipe2(ends, O_CLOEXEC) != 0) return false;
  const auto child = spawn(commandFor(job), ends[1]);
  close(ends[1]);
  const bool isWhole = child && copyOutput(ends[0], job, output);
  close(ends[0]);
  if (!child) return false;
  if (!isWhole) kill(*child, SIGKILL);
  int status = -1;
  while (waitpid(*child, &status, 0) < 0 && errno == EINTR) {
  }
  return isWhole && status == 0;
}

}  // namespace platform
