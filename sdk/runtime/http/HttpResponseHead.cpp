#include "sdk/runtime/http/HttpResponseHead.h"

#include "base/Text.h"
#include "sdk/runtime/XpSystem.h"

namespace runtime {
namespace {

struct Header {
  std::string_view name;
  std::string_view value;
};

std::optional<Header> parseLine(std::string_view line) {
  const size_t colon = line.find(':');
  if (colon == std::string_view::npos) return std::nullopt;
  return Header{base::trim(line.substr(0, colon)), base::trim(line.substr(colon + 1))};
}

bool isSecret(std::string_view name) {
  for (const char* each : {"cookie", "set-cookie", "authorization", "proxy-authorization",
                           "www-authenticate", "proxy-authenticate"}) {
    if (base::equalIgnoringCase(name, each)) return true;
  }
  return false;
}

}  // namespace

std::optional<uint32_t> HttpResponseHead::status() const {
  const std::string_view line = std::string_view(text_).substr(0, text_.find("\r\n"));
  const size_t first = line.find(' ');
  const size_t second = first == std::string_view::npos ? first : line.find(' ', first + 1);
  if (base::toLower(line).find("http") == std::string::npos || second == std::string_view::npos) {
    return std::nullopt;
  }
  uint32_t status = 0;
  xp_str2uint32(line.substr(first + 1, second - first - 1), status);
  return status;
}

std::optional<std::string> HttpResponseHead::find(std::string_view name) const {
  size_t at = text_.find('\n');
  while (at != std::string::npos && ++at < text_.size()) {
    const size_t end = text_.find('\n', at);
    const auto header = parseLine(std::string_view(text_).substr(at, end - at));
    if (header && base::equalIgnoringCase(header->name, name)) {
      return header->value.empty() ? std::nullopt : std::optional<std::string>(header->value);
    }
    at = end;
  }
  return std::nullopt;
}

std::optional<uint64_t> HttpResponseHead::length() const {
  const auto value = find("Content-Length");
  return value ? base::toNumber<uint64_t>(*value) : 0;
}

bool HttpResponseHead::isChunked() const {
  const auto coding = find("Transfer-Encoding");
  return coding && base::equalIgnoringCase(*coding, "chunked");
}

bool HttpResponseHead::announcesTrailer() const {
  return find("Trailer") || find("Trailers");
}

std::optional<HttpResponseHead::Range> HttpResponseHead::range() const {
  // "bytes 200-999/1000", the last number perhaps "*".
  const auto value = find("Content-Range");
  if (!value) return std::nullopt;
  const size_t blank = value->find(' ');
  const size_t dash = value->find('-');
  const size_t slash = value->find('/');
  if (blank == std::string::npos || dash == std::string::npos || slash == std::string::npos ||
      dash < blank) {
    return std::nullopt;
  }
  const auto start = base::toNumber<uint64_t>(value->substr(blank + 1, dash - blank - 1));
  if (!start) return std::nullopt;
  return Range{*start, base::toNumber<uint64_t>(value->substr(slash + 1)).value_or(0)};
}

std::string HttpResponseHead::forLog() const {
  std::string text;
  for (const std::string_view line : base::split(text_, '\n')) {
    const auto header = parseLine(line);
    if (header && isSecret(header->name)) {
      text.append(header->name) += ": " + std::to_string(header->value.size()) + " bytes\r\n";
    } else {
      text.append(line) += '\n';
    }
  }
  return text;
}

}  // namespace runtime
