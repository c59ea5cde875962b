#include "sdk/runtime/http/HttpRequest.h"

#include <ctime>

#include "sdk/runtime/XpText.h"

namespace runtime {
namespace {

constexpr const char* kUserAgent = "Mozilla/4.0 (compatible; MSIE 6.0; Windows NT 5.1)";

/// A date as HTTP writes it, in English whatever the locale.
std::string httpDate(int64_t seconds) {
  static const char* const days[] = {"Sun", "Mon", "Tue", "Wed", "Thu", "Fri", "Sat"};
  static const char* const months[] = {"Jan", "Feb", "Mar", "Apr", "May", "Jun",
                                       "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};
  const time_t time = seconds;
  tm date{};
  gmtime_r(&time, &date);
  char text[64];
  std::snprintf(text, sizeof text, "%s, %02d %s %d %02d:%02d:%02d GMT", days[date.tm_wday],
                date.tm_mday, months[date.tm_mon], date.tm_year + 1900, date.tm_hour, date.tm_min,
                date.tm_sec);
  return text;
}

std::string rangeFrom(uint64_t start) {
  return start > 0 ? "Range: bytes=" + std::to_string(start) + "-\r\n" : "";
}

}  // namespace

std::string HttpRequest::head(uint64_t bodyLength, uint64_t sent, uint64_t held) const {
  if (!rawHead.empty()) return rawHead;
  const auto overridable = [&](const char* name, const std::string& usual) {
    const auto own = overrides.find(name);
    return own == overrides.end() ? usual + "\r\n" : own->first + ": " + own->second + "\r\n";
  };
  std::string text = (post ? "POST " : "GET ") + url.path + " HTTP/1.1\r\n";
  text += overridable("accept", "Accept: */*");
  text += "Connection:Keep-Alive\r\n";
  text += headers;
  text += overridable("user-agent", std::string("User-Agent: ") + kUserAgent);
  text += "Host: " + hostInUrl(url.host);
  text += (url.port == 80 ? "" : ":" + std::to_string(url.port)) + "\r\n";
  text += overridable("pragma", "Pragma: no-cache");
  if (modifiedSince) text += "If-Modified-Since: " + httpDate(*modifiedSince) + "\r\n";
  text += rangeFrom(post ? sent : held);

  if (form) {
    const uint64_t length = bodyLength - sent + form->preamble.size() + tail().size();
    text += "Content-Length: " + std::to_string(length) + "\r\n";
    text += "Content-Type: multipart/form-data; boundary=" + form->boundary + "\r\n";
  } else if (bodyLength > sent) {
    text += "Content-Length: " + std::to_string(bodyLength - sent) + "\r\n";
  }
  text += "\r\n";
  if (gbk) text = xp::gbk(text).value_or(text);
  return form ? text + form->preamble : text;
}

std::string HttpRequest::tail() const {
  return form ? "\r\n--" + form->boundary + "--\r\n\r\n" : "";
}

}  // namespace runtime
