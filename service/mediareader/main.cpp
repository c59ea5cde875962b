// Reads pictures, films and songs for the cloud, the program at the other end of its standard
// output. A damaged file may crash or hang it.
#include <fcntl.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cstdlib>
#include <cstring>
#include <optional>

#include "base/net/LoopbackServer.h"
#include "service/mediareader/FactReader.h"
#include "service/mediareader/MediaRequest.h"
#include "service/mediareader/Thumbnail.h"

namespace {

using service::MediaRequest;

constexpr const char* kContent = "/proc/self/fd/0";
constexpr rlim_t kMostMemory = rlim_t{2} << 30;
/// The cloud waits less long, but it may be gone.
constexpr int kMostSeconds = 60;

void limitMemory() {
#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)  // they reserve more than that
  const rlimit memory{kMostMemory, kMostMemory};
  setrlimit(RLIMIT_DATA, &memory);
#endif
}

/// The file becomes the standard input.
std::optional<MediaRequest> receive() {
  MediaRequest request;
  iovec bytes{&request, sizeof request};
  alignas(cmsghdr) char control[CMSG_SPACE(sizeof(int))];
  msghdr message{};
  message.msg_iov = &bytes;
  message.msg_iovlen = 1;
  message.msg_control = control;
  message.msg_controllen = sizeof control;
  const ssize_t count = recvmsg(STDOUT_FILENO, &message, MSG_WAITALL);
  const cmsghdr* const header = CMSG_FIRSTHDR(&message);
  if (count != sizeof request || !header || header->cmsg_type != SCM_RIGHTS) return std::nullopt;
  int file = -1;
  std::memcpy(&file, CMSG_DATA(header), sizeof file);
  dup2(file, STDIN_FILENO);
  close(file);
  return request;
}

void send(base::Connection& client, const std::string& text) {
  const auto size = static_cast<uint32_t>(text.size());
  client.write({reinterpret_cast<const char*>(&size), sizeof size});
  client.write(text);
}

}  // namespace

int main(int count, char** arguments) {
  if (count > 1) setenv("TZ", arguments[1], 1);
  limitMemory();
  base::Connection client(STDOUT_FILENO);
  client.write("!");
  const int nothing = open("/dev/null", O_RDONLY | O_CLOEXEC);
  while (const auto request = receive()) {
    alarm(kMostSeconds);
    if (request->side > 0) {
      send(client, service::makeThumbnail(kContent, request->side).value_or(""));
      send(client, "");
    } else {
      const auto kind = static_cast<service::FileKind>(request->kind);
      const service::ContentFacts facts = service::readFacts(kContent, kind);
      send(client, facts.media);
      send(client, facts.shot);
    }
    alarm(0);
    dup2(nothing, STDIN_FILENO);  // an erased film would still fill the disk
  }
}
