#include "service/content/MediaReader.h"

#include <sys/socket.h>

#include <cstdlib>
#include <cstring>

#include "base/Files.h"
#include "base/Log.h"
#include "base/Text.h"

namespace service {
namespace {

/// Of a hundred photos, one takes longer.
constexpr base::Millis kMoment{2'000};
/// By then, a reader is free nearly always.
constexpr base::Millis kLittlePatience{300};
constexpr base::Millis kLongestReading{30'000};
constexpr uint32_t kLargestAnswer = 32 << 20;

/// Many pictures tell the local time alone, so the reader is told which zone that is here.
std::unique_ptr<platform::ReaderProcess> startReader() {
  const auto nothing = base::File::open("/dev/null", base::FileMode::read);
  if (!nothing) return nullptr;
  const char* const zone = std::getenv("TZ");
  const std::vector<std::string> arguments(zone ? 1 : 0, zone ? zone : "");
  return platform::ReaderProcess::start(MEDIA_READER, arguments, nothing->descriptor(),
                                        kLongestReading);
}

bool sendWithFile(int socket, const MediaRequest& request, int file) {
  MediaRequest copy = request;
  iovec bytes{&copy, sizeof copy};
  alignas(cmsghdr) char control[CMSG_SPACE(sizeof file)] = {};
  msghdr message{};
  message.msg_iov = &bytes;
  message.msg_iovlen = 1;
  message.msg_control = control;
  message.msg_controllen = sizeof control;
  cmsghdr* const header = CMSG_FIRSTHDR(&message);
  header->cmsg_level = SOL_SOCKET;
  header->cmsg_type = SCM_RIGHTS;
  header->cmsg_len = CMSG_LEN(sizeof file);
  std::memcpy(CMSG_DATA(header), &file, sizeof file);
  return sendmsg(socket, &message, MSG_NOSIGNAL) == sizeof copy;
}

std::optional<std::string> readText(const platform::ReaderProcess& process) {
  uint32_t size = 0;
  if (!process.read(&size, sizeof size) || size > kLargestAnswer) return std::nullopt;
  std::string text(size, '\0');
  return process.read(text.data(), size) ? std::optional(std::move(text)) : std::nullopt;
}

}  // namespace

std::optional<ContentFacts> MediaReader::facts(std::string_view sha1, OpenContent content,
                                               FileKind kind, Patience patience) {
  auto answer = ask(sha1, std::move(content), {.kind = static_cast<int32_t>(kind)}, patience);
  if (!answer) return std::nullopt;
  return ContentFacts{std::move(answer->first), std::move(answer->second)};
}

std::optional<std::string> MediaReader::thumbnail(std::string_view sha1, OpenContent content,
                                                  int side) {
  auto answer = ask(sha1, std::move(content), {.side = side}, Patience::full);
  if (!answer) return std::nullopt;
  return std::move(answer->first);
}

std::optional<MediaReader::Answer> MediaReader::ask(std::string_view sha1, OpenContent content,
                                                    const MediaRequest& request,
                                                    Patience patience) {
  const auto file = std::move(content).toFile();
  if (!file) return std::nullopt;
  const std::string name(sha1);
  const bool isPatient = patience == Patience::full;
  {
    const auto place = isPatient ? quick_.take(name) : quick_.take(name, kLittlePatience);
    if (!place) return std::nullopt;
    if (auto answer = ask(idleOrNew(), request, *file, kMoment)) return answer;
  }
  if (!isPatient) return std::nullopt;
  const auto place = slow_.take(name);
  if (!place) return std::nullopt;
  // Once more, since the first reader may have ended for other reasons than this file.
  Process process = startReader();
  if (!process) return std::nullopt;
  if (auto answer = ask(std::move(process), request, *file, kLongestReading)) return answer;
  if (platform::areSandboxJobsEnded()) return std::nullopt;
  base::logWarning("content", "a file has ended its reader: " + base::toHex(sha1));
  return Answer();
}

std::optional<MediaReader::Answer> MediaReader::ask(Process process, const MediaRequest& request,
                                                    const base::File& file, base::Millis limit) {
  if (!process) return std::nullopt;
  process->setLimit(limit);
  if (!sendWithFile(process->connection().descriptor(), request, file.descriptor())) {
    return std::nullopt;
  }
  auto first = readText(*process);
  auto second = first ? readText(*process) : std::nullopt;
  if (!second) return std::nullopt;
  const std::lock_guard lock(mutex_);
  idle_.push_back(std::move(process));
  return Answer{std::move(*first), std::move(*second)};
}

MediaReader::Process MediaReader::idleOrNew() {
  {
    const std::lock_guard lock(mutex_);
    if (!idle_.empty()) {
      Process process = std::move(idle_.back());
      idle_.pop_back();
      return process;
    }
  }
  return startReader();
}

}  // namespace service
