#include "sdk/runtime/net/MachineNetwork.h"

#include <fcntl.h>
#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include <cerrno>
#include <fstream>
#include <sstream>

#include "base/PhoneErrors.h"
#include "base/Text.h"
#include "base/net/SocketFolder.h"
#include "sdk/runtime/XpLog.h"
#include "sdk/runtime/net/PumpThread.h"

namespace runtime {
namespace {

int asInt(int64_t descriptor) {
  return static_cast<int>(descriptor);
}

bool set(int descriptor, int level, int name, int value) {
  return setsockopt(descriptor, level, name, &value, sizeof value) == 0;
}

template <class Call>
XPTransfer transfer(Call call) {
  ssize_t moved = 0;
  do {
    moved = call();
  } while (moved < 0 && errno == EINTR);
  if (moved < 0) return {0, base::phoneErrno(errno)};
  return {static_cast<size_t>(moved), 0};
}

XPAddress addressBy(int (*ask)(int, sockaddr*, socklen_t*), int64_t descriptor) {
  sockaddr_storage raw{};
  socklen_t size = sizeof raw;
  auto* const address = reinterpret_cast<sockaddr*>(&raw);
  const bool isKnown = ask(asInt(descriptor), address, &size) == 0 && raw.ss_family != AF_UNIX;
  return isKnown ? XPAddress(address, size) : XPAddress();
}

std::pair<int, int> nameOf(Network::Option option) {
  switch (option) {
    case Network::Option::sendBuffer:
      return {SOL_SOCKET, SO_SNDBUF};
    case Network::Option::receiveBuffer:
      return {SOL_SOCKET, SO_RCVBUF};
    case Network::Option::noDelay:
      return {IPPROTO_TCP, TCP_NODELAY};
    case Network::Option::maxSegment:
      return {IPPROTO_TCP, TCP_MAXSEG};
    case Network::Option::acknowledgeTimeout:
      return {IPPROTO_TCP, TCP_USER_TIMEOUT};
  }
  return {};
}

/// Whether packets to the address would find a way out. Nothing is sent.
bool hasWayTo(const char* text, int family) {
  const auto address = xpnet_strtoip6(family, text);
  const int probe = socket(address->raw()->sa_family, SOCK_DGRAM | SOCK_CLOEXEC, 0);
  if (probe < 0) return false;
  const XPAddress target = address->withPort(65535);
  const bool found = ::connect(probe, target.raw(), target.size()) == 0;
  ::close(probe);
  return found;
}

/// Reads a routing table of the kernel: the line tells whether it is a default route.
bool hasDefaultRoute(const char* table, bool (*isDefault)(std::istringstream& line)) {
  std::ifstream file(table);
  for (std::string text; std::getline(file, text);) {
    std::istringstream line(text);
    if (isDefault(line)) return true;
  }
  return false;
}

bool isDefaultIPv4(std::istringstream& line) {
  std::string interface, target, gateway, flags, skipped, mask;
  line >> interface >> target >> gateway >> flags >> skipped >> skipped >> skipped >> mask;
  return interface != "lo" && target == "00000000" && mask == "00000000";
}

bool isDefaultIPv6(std::istringstream& line) {
  std::string target, length, skipped, interface;
  line >> target >> length;
  for (int i = 0; i < 7; ++i) line >> skipped;
  line >> interface;
  return interface != "lo" && length == "00" && target == std::string(32, '0');
}

/// What the servers speak that names are looked up at.
int stackOfNameServers() {
  constexpr int kMost = 3;
  std::ifstream file("/etc/resolv.conf");
  int stack = 0, count = 0;
  for (std::string text; count < kMost && std::getline(file, text);) {
    std::istringstream line(text);
    std::string word, address;
    if (!(line >> word >> address) || word != "nameserver") continue;
    stack |= address.find(':') == std::string::npos ? 1 : 2;
    ++count;
  }
  return stack;
}

}  // namespace

int64_t MachineNetwork::create(XPTransport transport, bool reuse, int family) {
  const bool tcp = transport == XPTransport::tcp;
  const int descriptor =
      socket(family, (tcp ? SOCK_STREAM : SOCK_DGRAM) | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
  if (descriptor < 0) return -1;
  if (reuse) {
    set(descriptor, SOL_SOCKET, SO_REUSEADDR, 1);
    set(descriptor, SOL_SOCKET, SO_REUSEPORT, 1);
  }
  if (!tcp) set(descriptor, SOL_SOCKET, SO_BROADCAST, 1);
  return descriptor;
}

bool MachineNetwork::close(int64_t descriptor) {
  return ::close(asInt(descriptor)) == 0;
}

int MachineNetwork::connect(int64_t descriptor, const XPAddress& address) {
  if (const auto opened = base::SocketFolder::openInsteadOf(*address.raw())) {
    if (opened->error != 0) return base::phoneErrno(opened->error);
    const bool isTaken = ::dup3(opened->descriptor, asInt(descriptor), O_CLOEXEC) >= 0;
    ::close(opened->descriptor);
    return isTaken ? 0 : base::phoneErrno(errno);
  }
  if (::connect(asInt(descriptor), address.raw(), address.size()) == 0) return 0;
  return errno == EINPROGRESS ? 0 : base::phoneErrno(errno);
}

bool MachineNetwork::bind(int64_t descriptor, const XPAddress& address) {
  return ::bind(asInt(descriptor), address.raw(), address.size()) == 0;
}

int MachineNetwork::takeError(int64_t descriptor) {
  int error = 0;
  socklen_t size = sizeof error;
  if (getsockopt(asInt(descriptor), SOL_SOCKET, SO_ERROR, &error, &size) != 0) error = errno;
  return base::phoneErrno(error);
}

XPTransfer MachineNetwork::send(int64_t descriptor, std::string_view bytes) {
  return transfer(
      [&] { return ::send(asInt(descriptor), bytes.data(), bytes.size(), MSG_NOSIGNAL); });
}

XPTransfer MachineNetwork::receive(int64_t descriptor, char* buffer, size_t size) {
  return transfer([&] { return ::recv(asInt(descriptor), buffer, size, 0); });
}

XPTransfer MachineNetwork::peek(int64_t descriptor, char* buffer, size_t size) {
  return transfer([&] { return ::recv(asInt(descriptor), buffer, size, MSG_PEEK); });
}

size_t MachineNetwork::unread(int64_t descriptor) {
  int count = 0;
  return ioctl(asInt(descriptor), FIONREAD, &count) == 0 ? static_cast<size_t>(count) : 0;
}

XPAddress MachineNetwork::peerName(int64_t descriptor) {
  return addressBy(getpeername, descriptor);
}
XPAddress MachineNetwork::socketName(int64_t descriptor) {
  return addressBy(getsockname, descriptor);
}

bool MachineNetwork::setOption(int64_t descriptor, Option option, int value) {
  const auto [level, name] = nameOf(option);
  return set(asInt(descriptor), level, name, value);
}

int MachineNetwork::option(int64_t descriptor, Option option) {
  const auto [level, name] = nameOf(option);
  int value = 0;
  socklen_t size = sizeof value;
  if (getsockopt(asInt(descriptor), level, name, &value, &size) != 0) return -1;
  // The kernel answers twice the size of a buffer, to count its own needs in.
  return option == Option::sendBuffer || option == Option::receiveBuffer ? value / 2 : value;
}

std::vector<XPAddress> MachineNetwork::lookUp(const std::string& host, int family) {
  addrinfo hints{};
  hints.ai_family = family;
  hints.ai_socktype = SOCK_STREAM;
  hints.ai_flags = AI_ADDRCONFIG | (family == AF_INET6 ? AI_V4MAPPED : 0);
  addrinfo* found = nullptr;
  int error = getaddrinfo(host.c_str(), nullptr, &hints, &found);
  if (error != 0) {
    // Without any network the machine itself still has its names.
    hints.ai_flags &= ~AI_ADDRCONFIG;
    error = getaddrinfo(host.c_str(), nullptr, &hints, &found);
  }
  if (error != 0) {
    xpsyslog(XPLogLevel::error, "xpnet", __LINE__,
             "xpnet_gethostbyname error, ai_family:%d, domain:%s, error:%d", family, host.c_str(),
             error);
    return {};
  }
  std::vector<XPAddress> addresses;
  for (const addrinfo* each = found; each; each = each->ai_next) {
    addresses.emplace_back(each->ai_addr, each->ai_addrlen);
  }
  freeaddrinfo(found);
  return addresses;
}

XPIpStack MachineNetwork::ipStack() {
  // One address that belongs to nobody, and the first of those that IPv6 gives to the public.
  const bool way4 = hasWayTo("192.0.2.1", kPhoneIPv4);
  const bool way6 = hasWayTo("2000::", kPhoneIPv6);
  if (way4 && !hasDefaultRoute("/proc/net/ipv6_route", isDefaultIPv6)) return XPIpStack::ipv4;
  if (way6 && !hasDefaultRoute("/proc/net/route", isDefaultIPv4)) return XPIpStack::ipv6;
  if (!way4 || !way6) return static_cast<XPIpStack>((way4 ? 1 : 0) + (way6 ? 2 : 0));
  const int stack = stackOfNameServers();
  return stack == 0 ? XPIpStack::both : static_cast<XPIpStack>(stack);
}

base::ExecutorPtr MachineNetwork::makeExecutor(std::string name, std::shared_ptr<xpfe> pump) {
  return PumpThread::start(std::move(name), std::move(pump));
}

}  // namespace runtime
