#include "sdk/runtime/XpNet.h"

#include <arpa/inet.h>
#include <netinet/in.h>

#include <algorithm>
#include <cstring>

#include "sdk/runtime/XpLog.h"
#include "sdk/runtime/net/Network.h"

namespace {

int systemFamily(int family) {
  if (family == kPhoneIPv4) return AF_INET;
  return family == kPhoneIPv6 || family == AF_INET6 ? AF_INET6 : AF_UNSPEC;
}

}  // namespace

XPAddress::XPAddress(const sockaddr* address, socklen_t size) {
  std::memcpy(&raw_, address, std::min<size_t>(size, sizeof raw_));
}

int XPAddress::family() const {
  if (empty()) return 0;
  return isIPv6() ? kPhoneIPv6 : kPhoneIPv4;
}

socklen_t XPAddress::size() const {
  return isIPv6() ? sizeof(sockaddr_in6) : sizeof(sockaddr_in);
}

// The port lies at the same place in both kinds of address.
static_assert(offsetof(sockaddr_in, sin_port) == offsetof(sockaddr_in6, sin6_port));

uint16_t XPAddress::port() const {
  return ntohs(reinterpret_cast<const sockaddr_in*>(&raw_)->sin_port);
}

XPAddress XPAddress::withPort(uint16_t port) const {
  XPAddress copy = *this;
  reinterpret_cast<sockaddr_in*>(&copy.raw_)->sin_port = htons(port);
  return copy;
}

uint16_t xpnet_hton16(uint16_t number) {
  return htons(number);
}
uint16_t xpnet_ntoh16(uint16_t number) {
  return ntohs(number);
}
uint32_t xpnet_hton32(uint32_t number) {
  return htonl(number);
}
uint32_t xpnet_ntoh32(uint32_t number) {
  return ntohl(number);
}

uint32_t xpnet_strtoip(const std::string& text) {
  return inet_addr(text.c_str());
}

std::string xpnet_iptostr(uint32_t ip) {
  char text[INET_ADDRSTRLEN];
  const in_addr address{ip};
  return inet_ntop(AF_INET, &address, text, sizeof text);
}

std::optional<XPAddress> xpnet_strtoip6(int family, const std::string& text) {
  if (systemFamily(family) == AF_INET) {
    sockaddr_in address{.sin_family = AF_INET};
    if (inet_pton(AF_INET, text.c_str(), &address.sin_addr) != 1) return std::nullopt;
    return XPAddress(reinterpret_cast<const sockaddr*>(&address), sizeof address);
  }
  sockaddr_in6 address{.sin6_family = AF_INET6};
  if (inet_pton(AF_INET6, text.c_str(), &address.sin6_addr) != 1) return std::nullopt;
  return XPAddress(reinterpret_cast<const sockaddr*>(&address), sizeof address);
}

std::string xpnet_iptostr6(const XPAddress& address) {
  char text[INET6_ADDRSTRLEN] = "";
  if (address.isIPv6()) {
    const auto* raw = reinterpret_cast<const sockaddr_in6*>(address.raw());
    inet_ntop(AF_INET6, &raw->sin6_addr, text, sizeof text);
  } else if (!address.empty()) {
    const auto* raw = reinterpret_cast<const sockaddr_in*>(address.raw());
    inet_ntop(AF_INET, &raw->sin_addr, text, sizeof text);
  }
  return text;
}

XPAddress xpnet_gethostbyname6(const std::string& host, int family) {
  const std::vector<XPAddress> found = xpnet_gethostbyname6_ex(host, family);
  return found.empty() ? XPAddress() : found.front();
}

std::vector<XPAddress> xpnet_gethostbyname6_ex(const std::string& host, int family) {
  if (host.empty()) return {};
  xpsyslog(XPLogLevel::notice, "xpnet", __LINE__, "xpnet_gethostbyname: Begin gethostbyname %s",
           host.c_str());
  std::vector<XPAddress> found = runtime::Network::current().lookUp(host, systemFamily(family));
  xpsyslog(XPLogLevel::notice, "xpnet", __LINE__, "xpnet_gethostbyname: End gethostbyname %s",
           host.c_str());
  return found;
}

XPHostAddresses xpnet_gethostbyname_ex(const std::string& host) {
  constexpr size_t kMost = 10;
  const uint32_t ip = xpnet_strtoip(host);
  if (ip != INADDR_ANY && ip != INADDR_NONE) return {{host}, false};
  if (xpnet_strtoip6(kPhoneIPv6, host)) return {{host}, false};
  XPHostAddresses result{{}, true};
  if (host.empty()) return result;
  for (const XPAddress& each : runtime::Network::current().lookUp(host, AF_INET)) {
    if (result.addresses.size() == kMost) break;
    result.addresses.push_back(xpnet_iptostr6(each));
  }
  return result;
}

XPIpStack xpnet_getipstack() {
  return runtime::Network::current().ipStack();
}
