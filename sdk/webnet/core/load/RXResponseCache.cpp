#include "sdk/webnet/core/load/RXResponseCache.h"

#include "platform/foundation/text/Dates.h"
#include "platform/foundation/text/Text.h"
#include "sdk/webnet/core/device/RXInfo.h"

namespace webnet {
namespace {

using platform::headerValue;
using platform::HttpHeaders;

constexpr double kMarginSeconds = 60;

std::optional<double> dateIn(const HttpHeaders& headers, const char* name) {
  const auto format = platform::DateFormat::of("EEE, dd MMM y HH:mm:ss 'GMT'", "GMT", "en_US");
  const QDateTime date = format->date(headerValue(headers, name));
  return date.isValid() ? std::optional<double>(date.toSecsSinceEpoch()) : std::nullopt;
}

bool forbidsCaches(const HttpHeaders& headers) {
  const QByteArray control = headerValue(headers, "Cache-Control");
  return control.contains("no-cache") || control.contains("no-store") ||
         headerValue(headers, "Pragma").contains("no-cache");
}

double freshnessLifetime(const HttpHeaders& headers, std::optional<double> date) {
  const QString control = headerValue(headers, "Cache-Control");
  if (date && control.contains("max-age=")) {
    return static_cast<double>(platform::integerValue(control.section("max-age=", 1)));
  }
  const double sent = date.value_or(nowSeconds());
  if (!headerValue(headers, "Expires").isNull())
    return dateIn(headers, "Expires").value_or(0) - sent;
  return (sent - dateIn(headers, "Last-Modified").value_or(sent)) / 10;
}

bool isConditional(const HttpHeaders& headers) {
  return std::ranges::any_of(
      headers, [](const auto& each) { return each.first.toLower().startsWith("if-"); });
}

}  // namespace

bool RXResponseCache::isExpired(const platform::HttpResponse& response) {
  if (response.body.isEmpty() || response.status == 301 || response.status == 302) return true;
  if (forbidsCaches(response.headers)) return true;
  const auto date = dateIn(response.headers, "Date");
  const double age = std::max(
      {date ? nowSeconds() - *date : 0.0, headerValue(response.headers, "Age").toDouble(), 0.0});
  return freshnessLifetime(response.headers, date) < age + kMarginSeconds;
}

void RXResponseCache::store(const QString& url, const platform::HttpResponse& response) {
  if (isExpired(response)) return;
  const std::lock_guard lock(mutex_);
  responses_[url] = response;
}

std::optional<platform::HttpResponse> RXResponseCache::find(
    const platform::HttpRequest& request) const {
  const std::lock_guard lock(mutex_);
  if (!responses_.contains(request.url) || request.method != "GET") return std::nullopt;
  if (isConditional(request.headers) || forbidsCaches(request.headers)) return std::nullopt;
  return responses_[request.url];
}

void RXResponseCache::clear() {
  const std::lock_guard lock(mutex_);
  responses_.clear();
}

}  // namespace webnet
