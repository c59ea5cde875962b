#include "platform/sandbox/ReaderProcess.h"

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
    auto process = ChildProcess::start(command, input, ends[1]);
    close(ends[1]);
    connection->setReadTimeout(static_cast<int>(limit.count()));
    if (!process || !connection->read(1)) continue;
    return std::unique_ptr<ReaderProcess>(
        new ReaderProcess(std::move(connection), std::move(*process)));
  }
  base::logError("reader", "cannot start " + program);
  return nullptr;
}

}  // namespace platform
