#include "sdk/login/engine/AuthexHttpRequest.h"

#include <QStringList>
#include <atomic>

#include "base/Clock.h"
#include "base/Process.h"
#include "platform/net/HttpClient.h"
#include "sdk/login/store/LoginDeployment.h"
#include "sdk/login/store/log/AuthexLog.h"

namespace {

constexpr int64_t kLargestResponse = 64 << 10;

struct NoticeServerTurn {
  std::atomic<uint32_t> count = 0;
};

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

void AuthexHttpRequest::startHttpRequest(const QString& url, const NoticeRequest& request,
                                         int timeoutSeconds,
                                         std::function<void(const Response&)> callback) {
  platform::HttpRequest post;
  post.method = "POST";
  post.url = url;
  post.body = packNoticeRequest(request);

  const platform::Queue queue = platform::Queue::current();
  const int64_t start = base::clock().monotonicMs();
  const auto finish = [=](const QByteArray& body, const platform::Error& error) {
    Response answer;
    answer.error = error;
    if (!error && !body.isEmpty()) answer.notice = unpackResponsePackage(body);
    answer.time_used = base::clock().monotonicMs() - start;
    callback(answer);
  };
  const auto limit = std::make_shared<base::Delayed>();
  const auto call = platform::HttpClient().fetch(
      post,
      [=](const platform::HttpResponse& response, const platform::Error& error) {
        queue.cancel(*limit);
        finish(response.body, error);
      },
      queue, kLargestResponse);
  // For the whole exchange: a server may trickle.
  *limit = queue.after(timeoutSeconds, [=] {
    call->abandon();
    finish({}, {platform::kHttpErrorDomain, platform::httpTimedOut, {}, {}});
  });
}
