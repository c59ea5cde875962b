#pragma once

#include <sys/socket.h>

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

/// Addresses and names of hosts. Look-ups block: call them on a task, never on the main thread.

/// The address families under the numbers that callers and servers use for them.
constexpr int kPhoneIPv4 = 2;
constexpr int kPhoneIPv6 = 30;

/// An IPv4 or IPv6 address, with or without a port. Empty by default.
class XPAddress {
 public:
  XPAddress() = default;
  XPAddress(const sockaddr* address, socklen_t size);

  bool empty() const { return raw_.ss_family == AF_UNSPEC; }
  bool isIPv6() const { return raw_.ss_family == AF_INET6; }
  /// kPhoneIPv4, kPhoneIPv6, or 0 when empty.
  int family() const;
  uint16_t port() const;
  XPAddress withPort(uint16_t port) const;

  const sockaddr* raw() const { return reinterpret_cast<const sockaddr*>(&raw_); }
  socklen_t size() const;

 private:
  sockaddr_storage raw_{};
};

uint16_t xpnet_hton16(uint16_t number);
uint16_t xpnet_ntoh16(uint16_t number);
uint32_t xpnet_hton32(uint32_t number);
uint32_t xpnet_ntoh32(uint32_t number);

/// An IPv4 address as a number in network order; 0xFFFFFFFF when the text is none.
uint32_t xpnet_strtoip(const std::string& text);
std::string xpnet_iptostr(uint32_t ip);
/// The family is kPhoneIPv4 or kPhoneIPv6.
std::optional<XPAddress> xpnet_strtoip6(int family, const std::string& text);
/// The address without its port; empty for an empty one.
std::string xpnet_iptostr6(const XPAddress& address);

/// The first address of an address text or a host's name, of the family if one is named; empty when
/// there is none.
XPAddress xpnet_gethostbyname6(const std::string& host, int family = 0);
/// All of them, in the system's order.
std::vector<XPAddress> xpnet_gethostbyname6_ex(const std::string& host, int family = 0);

struct XPHostAddresses {
  std::vector<std::string> addresses;
  bool lookedUp = false;
};
/// Up to ten IPv4 addresses of the host; an address text of either kind stands for itself and is
/// not looked up.
XPHostAddresses xpnet_gethostbyname_ex(const std::string& host);

/// What the default route of this machine speaks.
enum class XPIpStack { none = 0, ipv4 = 1, ipv6 = 2, both = 3 };
XPIpStack xpnet_getipstack();
