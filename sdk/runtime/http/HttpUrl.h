#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace runtime {

/// Where a request goes.
struct HttpUrl {
  std::string text;
  /// Without the brackets of an IPv6 address.
  std::string host;
  /// Tried one after another.
  std::vector<std::string> hosts;
  uint16_t port = 80;
  /// Path and query.
  std::string path;

  /// nullopt for an address that cannot be fetched over plain HTTP.
  static std::optional<HttpUrl> parse(const std::string& text);
  /// The same path on any of several hosts.
  static std::optional<HttpUrl> parse(const std::string& path, uint16_t port,
                                      std::vector<std::string> hosts);
};

/// The address that a redirect from the base leads to.
std::string resolveUrl(const std::string& base, const std::string& relative);

/// As addresses and headers name a host: an IPv6 address stands in brackets.
std::string hostInUrl(const std::string& host);

/// Text with these would add lines of its own to a request.
bool hasControlBytes(std::string_view text);

}  // namespace runtime
