#include "platform/net/HttpClient.h"

#include <map>
#include <mutex>

#include "base/Log.h"
#include "base/Process.h"
#include "base/Wait.h"
#include "platform/net/CookieJar.h"
#include "platform/net/CurlTransport.h"
#include "platform/net/HttpDelivery.h"
#include "platform/net/NetworkFacts.h"
#include "platform/net/UrlProtocol.h"

namespace platform {
namespace {

using TransportPtr = std::shared_ptr<HttpTransport>;

struct SharedTransports {
  std::mutex mutex;
  TransportPtr general;
  TransportPtr files;
};

TransportPtr sharedTransport(TransportPtr SharedTransports::*which) {
  const auto& all = base::shared<SharedTransports>();
  std::lock_guard lock(all->mutex);
  TransportPtr& transport = (*all).*which;
  if (!transport) transport = std::make_shared<CurlTransport>();
  return transport;
}

/// A call that was over before it began.
class EndedCall final : public HttpCall {
 public:
  explicit EndedCall(std::shared_ptr<HttpDelivery> delivery) : delivery_(std::move(delivery)) {}
  void cancel() override {}
  void abandon() override { delivery_->abandon(); }

 private:
  const std::shared_ptr<HttpDelivery> delivery_;
};

/// The shared cookies travel along, unless the request brings its own.
std::shared_ptr<HttpCall> startWithCookies(HttpTransport& transport, const HttpRequest& request,
                                           HttpEvents events, const Queue& queue) {
  if (request.properties.contains(kManagesCookies)) {
    return transport.start(request, std::move(events), queue);
  }
  const auto& jar = CookieJar::shared();
  events.response = [told = std::move(events.response), jar](const HttpResponse& response) {
    jar->take(response.headers, QUrl(response.url));
    if (told) told(response);
  };
  HttpRequest withCookies = request;
  withCookies.jar = jar;
  withCookies.sendsJarCookies = headerValue(request.headers, "Cookie").isNull();
  const QByteArray cookies = withCookies.sendsJarCookies ? jar->headerFor(QUrl(request.url)) : "";
  if (!cookies.isEmpty()) withCookies.headers.append({"Cookie", cookies});
  return transport.start(withCookies, std::move(events), queue);
}

struct Collector;

/// The calls of this program's fetches. A call owns its collector; if the collector owned the call
/// as well, both would stay for ever when a simulation kills the program before the end.
class RunningFetches {
 public:
  void add(const Collector* collector, std::shared_ptr<HttpCall> call) {
    std::lock_guard lock(mutex_);
    calls_.emplace(collector, std::move(call));
  }
  /// Null when it is not there.
  std::shared_ptr<HttpCall> take(const Collector* collector) {
    std::lock_guard lock(mutex_);
    const auto entry = calls_.extract(collector);
    return entry ? entry.mapped() : nullptr;
  }

 private:
  std::mutex mutex_;
  std::map<const Collector*, std::shared_ptr<HttpCall>> calls_;
};

/// Puts one whole answer together, on the queue of its request.
struct Collector {
  ~Collector() { takeCall(); }

  HttpClient::Completion completion;
  int64_t cap = 0;
  HttpResponse response;
  bool tooLarge = false;
  const std::weak_ptr<RunningFetches> running = base::shared<RunningFetches>();

  std::shared_ptr<HttpCall> takeCall() const {
    const auto all = running.lock();
    return all ? all->take(this) : nullptr;
  }

  void add(const QByteArray& piece) {
    if (response.body.size() + piece.size() <= cap && !tooLarge) {
      response.body += piece;
      return;
    }
    tooLarge = true;
    response.body.clear();
    if (const auto call = takeCall()) call->cancel();
  }

  void end(const Error& error) {
    const HttpClient::Completion tell = std::exchange(completion, nullptr);
    if (!tell) return;
    if (!tooLarge) return tell(response, error);
    tell(response, {kHttpErrorDomain, httpUnknown, {}, {{"reason", "the answer is too large"}}});
  }
};

}  // namespace

QByteArray headerValue(const HttpHeaders& headers, const QByteArray& name) {
  for (const auto& [each, value] : headers) {
    if (each.compare(name, Qt::CaseInsensitive) == 0)
      return value.isNull() ? QByteArray("") : value;
  }
  return {};
}

HttpClient::HttpClient() : HttpClient(sharedTransport(&SharedTransports::general)) {}
HttpClient::HttpClient(std::shared_ptr<HttpTransport> transport)
    : transport_(std::move(transport)) {}

HttpClient HttpClient::forFiles() {
  return HttpClient(sharedTransport(&SharedTransports::files));
}

void HttpClient::setSharedTransport(std::shared_ptr<HttpTransport> transport) {
  const auto& all = base::shared<SharedTransports>();
  std::lock_guard lock(all->mutex);
  all->files = transport;
  all->general.swap(transport);
}

std::shared_ptr<HttpCall> HttpClient::start(const HttpRequest& request, HttpEvents events,
                                            const Queue& queue) const {
  if (NetworkFacts::current().status != NetworkFacts::none) {
    const std::shared_ptr<HttpTransport> protocol = UrlProtocol::forRequest(request);
    return startWithCookies(protocol ? *protocol : *transport_, request, std::move(events), queue);
  }
  const auto delivery = std::make_shared<HttpDelivery>(std::move(events), queue);
  delivery->end({kHttpErrorDomain, httpOffline, {}, {}});
  return std::make_shared<EndedCall>(delivery);
}

std::shared_ptr<HttpCall> HttpClient::fetch(const HttpRequest& request, Completion completion,
                                            const Queue& queue, int64_t cap) const {
  const auto collector = std::make_shared<Collector>();
  collector->completion = std::move(completion);
  collector->cap = cap;
  HttpEvents events;
  events.response = [collector](const HttpResponse& response) { collector->response = response; };
  events.data = [collector](const QByteArray& piece) { collector->add(piece); };
  events.end = [collector](const Error& error) { collector->end(error); };
  auto call = start(request, std::move(events), queue);
  base::shared<RunningFetches>()->add(collector.get(), call);
  return call;
}

std::pair<HttpResponse, Error> HttpClient::fetchAndWait(const HttpRequest& request) const {
  if (isMainThread()) {
    base::logError("http", "the main thread must not wait for an answer");
    return {{}, {kHttpErrorDomain, httpUnknown, {}, {}}};
  }
  struct Answer {
    HttpResponse response;
    Error error;
  };
  const auto answer = std::make_shared<Answer>();
  const base::Signal ended;
  fetch(
      request,
      [answer, ended](const HttpResponse& response, const Error& error) {
        *answer = {response, error};
        ended.raise();
      },
      Queue::global());
  ended.wait();
  return {answer->response, answer->error};
}

}  // namespace platform
