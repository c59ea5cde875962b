#include "sdk/chatapp/analytics/YELKGXODispatcher.h"

#include "base/Process.h"
#include "platform/ciphers/Ciphers.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/records/Json.h"
#include "platform/net/HttpClient.h"
#include "platform/net/TrustedUrl.h"
#include "sdk/chatapp/analytics/Log.h"
#include "sdk/chatapp/analytics/ReportBody.h"
#include "sdk/chatapp/analytics/YELKGXODataConfigHolder.h"

namespace {

constexpr base::Millis kTimeout(10'000);

QString reportUrl() {
  const QString configured = YELKGXOConfig::current()->statReportURL;
  if (!configured.isNull()) return configured;
  return platform::deploymentText("chat.analytics.url");
}

std::optional<QByteArray> failure(const QString& text) {
  yelk::debug(text);
  return std::nullopt;
}

}  // namespace

const std::shared_ptr<YELKGXODispatcher>& YELKGXODispatcher::getInstance() {
  return base::shared<YELKGXODispatcher>();
}

void YELKGXODispatcher::send(QStringList events, Completion completion) {
  // One empty text would make the whole batch invalid.
  events.removeAll(QString());
  queue_.async([events = std::move(events), completion = std::move(completion)] {
    if (events.isEmpty()) return completion(true);
    const auto response = request('[' + events.join(',').toUtf8() + ']');
    completion(response.has_value());
    if (!response) return;
    yelk::debug("Send stat request success");
    YELKGXODataConfigHolder::getInstance()->updateOnlineConfig(platform::jsonObject(*response));
  });
}

std::optional<QByteArray> YELKGXODispatcher::request(const QByteArray& json) {
  yelk::debug("Send stat events to access server.");
  const QString url = reportUrl();
  const std::string key = platform::deployment()->text("chat.analytics.key");
  const auto body = yelk::encodeReport(json.toStdString(), key);
  if (!body || !platform::isTrustedUrl(url)) {
    return failure("Failed to send request for reason:no report key, or no https address");
  }
  const auto [response, error] = platform::HttpClient().fetchAndWait(
      {.method = "POST",
       .url = url,
       .headers = {{"Connection", "keep-alive"},
                   {"Content-Type", "json"},
                   {"Content-Encoding", QByteArray::fromStdString(body->encoding)}},
       .body = QByteArray::fromStdString(body->bytes),
       .silence = kTimeout,
       .followRedirects = false});
  if (error) return failure(QString("Failed to send request for reason:%1").arg(error.code));
  if (response.status != 200) {
    return failure(QString("Receive invalid response:%1").arg(response.status));
  }
  if (!platform::headerValue(response.headers, "Content-Encoding").toLower().contains("rc4")) {
    return response.body;
  }
  return QByteArray::fromStdString(platform::rc4(key, response.body.toStdString()).value_or(""));
}
