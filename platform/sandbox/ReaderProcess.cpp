#include "platform/sandbox/ReaderProcess.h"

#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include "base/Log.h"

namespace platform {

std::unique_ptr<ReaderProcess> ReaderProcess::start(const std::string& program,
                                                    const std::vector<std::string>& arguments,
                                                    int input, base::Millis limit) {
  const auto called = [&](const std::string& path) {
    std::vector<std::string> command = {path};
    command.insert(command.end(), arguments.begin(), arguments.end());
    return command;
  };
  // Not every machine lets us make a sandbox.
  for (const auto& command :
       {sandboxed(called("/in/reader"), program, "reader"), called(program)}) {
    int ends[2];
    if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0) return nullptr;
    auto connection = std::make_unique<base::Connection>(ends[0]);
    auto child = ChildProcess::start(command, input, ends[1]);
    close(ends[1]);
    if (!child) continue;
    std::unique_ptr<ReaderProcess> process(
        new ReaderProcess(std::move(connection), std::move(*child), limit));
    char isReady = 0;
    if (process->read(&isReady, 1)) return process;
    if (areSandboxJobsEnded()) return nullptr;
  }
  base::logError("reader", "cannot start " + program);
  return nullptr;
}

bool ReaderProcess::read(void* to, size_t size) const {
  auto* at = static_cast<char*>(to);
  int64_t silentMs = 0;
  while (size > 0) {
    if (silentMs >= limit_.count() || areSandboxJobsEnded()) return false;
    pollfd readable{.fd = connection_->descriptor(), .events = POLLIN, .revents = 0};
    if (poll(&readable, 1, kSandboxPollMs) <= 0) {
      silentMs += kSandboxPollMs;
      continue;
    }
    const ssize_t count = recv(connection_->descriptor(), at, size, 0);
    if (count <= 0) return false;
    at += count;
    size -= static_cast<size_t>(count);
  }
  return true;
}

}  // namespace platform
