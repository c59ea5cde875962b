#include "sdk/runtime/http/HttpUrl.h"

#include <algorithm>

#include "base/Text.h"
#include "sdk/runtime/XpSystem.h"

namespace runtime {
namespace {

/// The scheme in front of "://"; empty when there is none.
std::string schemeOf(std::string_view text) {
  const size_t end = text.find_first_of("?&/:");
  if (end == std::string_view::npos || !text.substr(end).starts_with("://")) return {};
  return base::toLower(text.substr(0, end));
}

void readAuthority(std::string_view authority, HttpUrl& url) {
  std::string_view port = "80";
  if (const size_t bracket = authority.rfind(']'); bracket != std::string_view::npos) {
    url.host = authority.substr(1, bracket - 1);
    const std::string_view rest = authority.substr(bracket + 1);
    if (rest.starts_with(':')) port = rest.substr(1);
  } else {
    const size_t colon = authority.rfind(':');
    url.host = authority.substr(0, colon);
    if (colon != std::string_view::npos) port = authority.substr(colon + 1);
  }
  uint32_t number = 0;
  const bool valid = xp_str2uint32(port, number) && number <= UINT16_MAX;
  url.port = valid ? static_cast<uint16_t>(number) : 0;
}

}  // namespace

bool hasControlBytes(std::string_view text) {
  return std::any_of(text.begin(), text.end(),
                     [](unsigned char c) { return (c < 0x20 && c != '\t') || c == 0x7F; });
}

std::string hostInUrl(const std::string& host) {
  return host.find(':') == std::string::npos ? host : "[" + host + "]";
}

std::optional<HttpUrl> HttpUrl::parse(const std::string& given) {
  const std::string text = given.substr(0, given.find('#'));  // the rest is not for the server
  const std::string scheme = schemeOf(text);
  if (!(scheme.empty() || scheme == "http") || hasControlBytes(text)) return std::nullopt;
  const size_t slashes = text.find("//");
  if (slashes == std::string::npos) return std::nullopt;
  const std::string_view rest = std::string_view(text).substr(slashes + 2);
  // A query may follow the authority at once.
  const size_t end = std::min(rest.find_first_of("/?"), rest.size());
  if (end == 0) return std::nullopt;

  HttpUrl url;
  url.text = text;
  readAuthority(rest.substr(0, end), url);
  url.hosts = {url.host};
  if (end == rest.size() || rest[end] != '/') url.path = "/";
  for (const char c : rest.substr(end)) {
    // A blank would end the request's target.
    c == ' ' ? url.path += "%20" : url.path += c;
  }
  if (url.host.empty() || url.port == 0) return std::nullopt;
  return url;
}

std::optional<HttpUrl> HttpUrl::parse(const std::string& path, uint16_t port,
                                      std::vector<std::string> hosts) {
  if (hosts.empty()) return std::nullopt;
  auto url = parse("http://" + hostInUrl(hosts.front()) + ":" + std::to_string(port) + path);
  if (url) url->hosts = std::move(hosts);
  return url;
}

std::string resolveUrl(const std::string& base, const std::string& relative) {
  if (!schemeOf(relative).empty()) return relative;
  const size_t slashes = base.find("//");
  const size_t start = slashes == std::string::npos ? 0 : slashes + 2;
  if (relative.starts_with("//")) return base.substr(0, slashes) + relative;

  const size_t rootEnd = std::min(base.find_first_of("/?", start), base.size());
  if (relative.starts_with('/')) return base.substr(0, rootEnd) + relative;

  const std::string plain = base.substr(0, std::min(base.find('?', start), base.size()));
  if (relative.starts_with('?')) return plain + (plain.size() == rootEnd ? "/" : "") + relative;

  // The folder of the base, with its last slash.
  std::string folder =
      plain.size() == rootEnd ? plain + "/" : plain.substr(0, plain.rfind('/') + 1);
  std::string_view rest = relative;
  for (;;) {
    if (rest.starts_with("./")) {
      rest.remove_prefix(2);
    } else if (rest.starts_with("../")) {
      rest.remove_prefix(3);
      if (folder.size() > rootEnd + 1) folder.resize(folder.rfind('/', folder.size() - 2) + 1);
    } else {
      return folder + std::string(rest);
    }
  }
}

}  // namespace runtime
