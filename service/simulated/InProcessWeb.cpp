#include "service/simulated/InProcessWeb.h"

#include "base/Files.h"
#include "platform/net/NetworkFacts.h"
#include "service/web/Web.h"

namespace service {
namespace {

constexpr double kLatencySeconds = 0.02;

base::HttpRequest received(const platform::HttpRequest& request) {
  base::HttpRequest result{request.method.toStdString(),
                           "/" + request.url.section('/', 3).toStdString()};
  for (const auto& [name, value] : request.headers) {
    result.headers.emplace(name.toStdString(), value.toStdString());
  }
  result.body = request.bodyFile.isEmpty()
                    ? request.body.toStdString()
                    : base::readFile(request.bodyFile.toStdString()).value_or("");
  return result;
}

/// A simulation runs one block at a time, so it needs no lock.
class WebCall final : public platform::HttpCall, public std::enable_shared_from_this<WebCall> {
 public:
  WebCall(platform::HttpRequest request, platform::HttpEvents events, platform::Queue queue)
      : request_(std::move(request)), events_(std::move(events)), queue_(std::move(queue)) {}

  void start(std::shared_ptr<const Web> web) {
    travel([this, web = std::move(web)] {
      travel([this, response = web->answer(received(request_))] { deliver(response); });
    });
  }
  void cancel() override {
    isCancelled_ = true;
    queue_.async([self = shared_from_this()] { self->end(platform::httpCancelled); });
  }
  void abandon() override { events_.reset(); }

 private:
  void travel(base::Block arrived) {
    queue_.after(kLatencySeconds, [self = shared_from_this(), arrived = std::move(arrived)] {
      if (!self->events_ || self->isCancelled_) return;
      const bool isOffline =
          platform::NetworkFacts::current().status == platform::NetworkFacts::none;
      isOffline ? self->end(platform::httpOffline) : arrived();
    });
  }

  void deliver(const base::HttpResponse& answer) {
    platform::HttpResponse response{.status = answer.status, .url = request_.url};
    for (const auto& [name, value] : answer.headers) {
      response.headers.emplace_back(name.c_str(), value.c_str());
    }
    const platform::HttpEvents events = *events_;
    if (events.response) events.response(response);
    if (const auto& sink = request_.sink) {
      const bool taken =
          sink->begin(response) && sink->take(answer.body.data(), answer.body.size());
      if (!taken) return end(platform::httpUnknown);
    } else if (events_ && events.data && !answer.body.empty()) {
      events.data(QByteArray::fromStdString(answer.body));
    }
    if (!isCancelled_) end(0);
  }

  void end(int code) {
    const auto events = std::exchange(events_, std::nullopt);
    if (!events || !events->end) return;
    events->end(code == 0 ? platform::Error() : platform::Error{platform::kHttpErrorDomain, code});
  }

  const platform::HttpRequest request_;
  std::optional<platform::HttpEvents> events_;
  const platform::Queue queue_;
  bool isCancelled_ = false;
};

}  // namespace

std::shared_ptr<platform::HttpCall> callWeb(std::shared_ptr<const Web> web,
                                            const platform::HttpRequest& request,
                                            platform::HttpEvents events,
                                            const platform::Queue& queue) {
  const auto call = std::make_shared<WebCall>(request, std::move(events), queue);
  call->start(std::move(web));
  return call;
}

}  // namespace service
