#include "sdk/login/engine/AuthexHttpRequest.h"

#include <QStringList>
#include <atomic>

#include "base/Process.h"
#include "base/Wait.h"
#include "platform/net/HttpClient.h"
#include "sdk/login/store/log/AuthexLog.h"
#include "sdk/login/store/servers/LoginDeployment.h"

namespace {

constexpr int64_t kLargestAnswer = 64 << 10;

struct NoticeServerTurn {
  std::atomic<uint32_t> count = 0;
};

struct Exchange {
  QByteArray body;
  platform::Error error;
  std::atomic<bool> isDone = false;
};

/// The time-out is for the whole exchange: a server that trickles must not hold the login queue.
std::pair<QByteArray, platform::Error> post(const QString& url, const QByteArray& body,
                                            base::Millis timeout) {
  platform::HttpRequest request;
  request.method = "POST";
  request.url = url;
  request.body = body;
  const auto exchange = std::make_shared<Exchange>();
  const auto call = platform::HttpClient().fetch(
      request,
      [exchange](const platform::HttpResponse& response, const platform::Error& error) {
        exchange->body = response.body;
        exchange->error = error;
        exchange->isDone = true;
        base::wakeWaiters();
      },
      platform::Queue::global(), kLargestAnswer);
  if (base::wait([&] { return exchange->isDone.load(); }, timeout)) {
    return {exchange->body, exchange->error};
  }
  call->abandon();
  return {{}, {platform::kHttpErrorDomain, platform::httpTimedOut, {}, {}}};
}

Notice unpackResponsePackage(const QByteArray& body) {
  const QByteArray pem = base::shared<LoginDeployment>()->bytes("login.notice.key");
  const auto key = platform::RsaKey::fromPem(viewOf(pem));
  const auto notice = key ? unpackNotice(body, *key) : std::nullopt;
  if (!notice) authexError("notice of %lu bytes refused", body.size());
  return notice.value_or(Notice());
}

}  // namespace

QString AuthexHttpRequest::getDomainName() {
  const QStringList urls =
      base::shared<LoginDeployment>()->text("login.notice.urls").split(',', Qt::SkipEmptyParts);
  if (urls.isEmpty()) return {};
  return urls[base::shared<NoticeServerTurn>()->count++ % urls.size()];
}

AuthexHttpRequest::Answer AuthexHttpRequest::startHttpRequestSync(const QString& url,
                                                                  const NoticeRequest& request,
                                                                  int timeoutSeconds) {
  const int64_t start = base::clock().monotonicMs();
  const auto [body, error] =
      post(url, packNoticeRequest(request), std::chrono::seconds(timeoutSeconds));
  Answer answer;
  answer.error = error;
  if (!error && !body.isEmpty()) answer.notice = unpackResponsePackage(body);
  answer.time_used = base::clock().monotonicMs() - start;
  return answer;
}
