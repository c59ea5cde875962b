#include "sdk/crash/upload/TolmNetRequestQueue.h"

#include "base/Clock.h"
#include "base/Process.h"
#include "platform/foundation/Deployment.h"
#include "platform/net/HttpClient.h"
#include "platform/net/NetworkFacts.h"
#include "platform/net/TrustedUrl.h"
#include "sdk/crash/TolmModelBase.h"
#include "sdk/crash/store/TolmFilePersistHandler.h"
#include "sdk/crash/wire/Envelope.h"

namespace {

constexpr base::Millis kTimeout{120'000};
constexpr int64_t kMaxResponseBytes = 1 << 20;
constexpr int64_t kYear3000Ms = 32'503'680'000'000;

platform::Error populateError(const QString& description) {
  return {QStringLiteral("TolmErrorDomain"), -1, description};
}

/// Null when there is none that may be used.
QString targetUrl(const tolm::Strategy& strategy, int32_t command) {
  const std::string candidates[] = {command == tolm::kExceptions ? strategy.expUrl : "",
                                    strategy.url, platform::deployment()->text("crash.url")};
  for (const std::string& candidate : candidates) {
    const QString url = QString::fromStdString(candidate);
    if (platform::isTrustedUrl(url)) return url;
  }
  return {};
}

platform::HttpRequest httpRequest(const tolm::RequestPkg& package, const QString& url,
                                  const std::string& body) {
  return {.method = "POST",
          .url = url,
          .headers = {{"pid", package.productId.c_str()},
                      {"pver", package.productVersion.c_str()},
                      {"bid", package.bundleId.c_str()}},
          .body = QByteArray::fromStdString(body),
          .silence = kTimeout,
          .followRedirects = false};
}

std::optional<tolm::ResponsePkg> takeResponse(const platform::HttpResponse& answer) {
  if (answer.status != 200) return std::nullopt;
  const auto response = tolm::decodeResponse(answer.body.toStdString(),
                                             platform::deployment()->text("crash.response_key"));
  if (response && response->serverTime > 0 && response->serverTime < kYear3000Ms) {
    TolmModelBase::getDefualtAnaModel()->serverTimeDelta =
        response->serverTime - base::clock().wallMs();
  }
  return response;
}

}  // namespace

const std::shared_ptr<TolmNetRequestQueue>& TolmNetRequestQueue::defaultQueue() {
  return base::shared<TolmNetRequestQueue>();
}

void TolmNetRequestQueue::addOneRequest(TolmNetRequest request) {
  {
    std::lock_guard lock(mutex_);
    if (running_ > 0 && request.priority == TolmNetRequest::Priority::normal) {
      return waitingQueue_.push_back(std::move(request));
    }
    ++running_;
  }
  start(std::move(request));
}

void TolmNetRequestQueue::requestFinish() {
  std::unique_lock lock(mutex_);
  if (waitingQueue_.empty()) {
    --running_;
    return;
  }
  TolmNetRequest next = std::move(waitingQueue_.front());
  waitingQueue_.pop_front();
  lock.unlock();
  start(std::move(next));
}

void TolmNetRequestQueue::start(TolmNetRequest request) {
  const auto finish = [completion = std::move(request.completion)](
                          const std::optional<tolm::ResponsePkg>& response,
                          const platform::Error& error) {
    completion(response, error);
    defaultQueue()->requestFinish();
  };
  const auto fail = [&](const QString& why) {
    platform::Queue::global().async([finish, why] { finish(std::nullopt, populateError(why)); });
  };
  if (request.checkNetStatus &&
      platform::NetworkFacts::current().status == platform::NetworkFacts::none) {
    return fail("error request network not avalibale");
  }
  const auto strategy =
      TolmFilePersistHandler::sharedInstance()->loadCommonStrategyFile().value_or(tolm::Strategy());
  const QString url = targetUrl(strategy, request.package.cmd);
  if (url.isNull()) return fail("error request url is nil");
  // A key that cannot encrypt would also stop the query for a better strategy.
  const std::string key = strategy.encKey.size() < tolm::kKeyBytes
                              ? platform::deployment()->text("crash.request_key")
                              : strategy.encKey;
  const auto body = tolm::encodeRequest(request.package, key, nextRequestId_++);
  if (!body) return fail("error create data is nil");

  platform::HttpClient().fetch(
      httpRequest(request.package, url, *body),
      [finish](const platform::HttpResponse& answer, const platform::Error& error) {
        const auto response = error ? std::nullopt : takeResponse(answer);
        finish(response, error || response ? error : populateError("unkown eror"));
      },
      platform::Queue::global(), kMaxResponseBytes);
}
