#include "sdk/link/facade/QelURLProtocol.h"

#include <QUrl>

#include "base/Clock.h"
#include "platform/foundation/Log.h"
#include "platform/net/HttpDelivery.h"
#include "sdk/link/core/QelErrorInfos.h"
#include "sdk/link/facade/QelSDK.h"

namespace {

using namespace platform;
using base::LogLevel;

constexpr const char* kHandled = "AlreadyHandledByQelURLProtocol";
constexpr const char* kRedirects = "QelURLProtocolRedirects";
constexpr int kMostRedirects = 16;
/// Statuses and errors of direct requests are reported above the link's own codes.
constexpr int kReportOffset = 1000;

/// Host and path. It also stands for the request in the log, since a query may hold a key.
QString commandOf(const HttpRequest& request) {
  const QUrl url(request.url);
  return url.host() + url.path();
}

/// One request, on whichever way it travels at the moment.
class Load final : public HttpCall, public std::enable_shared_from_this<Load> {
 public:
  Load(HttpRequest request, std::shared_ptr<QelSDK> sdk, HttpEvents events, const Queue& queue)
      : request_(std::move(request)),
        sdk_(std::move(sdk)),
        delivery_(std::make_shared<HttpDelivery>(std::move(events), queue)) {}

  void sendOverLink() {
    log(LogLevel::info, "QEL", "use qel send request " + commandOf(request_));
    // Below 1000 the link would count in seconds.
    const auto timeout = static_cast<uint32_t>(std::max<int64_t>(request_.silence.count(), 1000));
    const int64_t seqNo = sdk_->sendHTTPRequest(
        marked(), commandOf(request_), timeout,
        [self = shared_from_this()](const QString&, const HttpResponse* response,
                                    const Error& error, const Error& cause) {
          if (response) return self->answered(*response);
          // The link has limits for names and bodies that the web does not have.
          if (cause.code == QelErrorCode::InvalidParameter) return self->sendDirectly();
          self->delivery_->end(error ? error : Error{kHttpErrorDomain, httpUnknown, {}, {}});
        });
    stopWith([sdk = sdk_, seqNo] { sdk->cancelRequest(seqNo); });
  }

  void sendDirectly() {
    log(LogLevel::info, "QEL", "use http send request " + commandOf(request_));
    relay(marked(), true);
  }

  void cancel() override {
    delivery_->end({kHttpErrorDomain, httpCancelled, {}, {}});
    stopWith({});
  }

  void abandon() override {
    delivery_->abandon();
    stopWith({});
  }

 private:
  HttpRequest marked() const {
    HttpRequest copy = request_;
    if (copy.body.isNull()) copy.body = copy.properties.value(QelURLProtocol::kBody).toByteArray();
    copy.properties.insert(kHandled, true);
    return copy;
  }

  void answered(HttpResponse response) {
    if (delivery_->hasEnded()) return;
    const QByteArray location = headerValue(response.headers, "Location");
    const bool isMoved = response.status == 301 || response.status == 302;
    if (isMoved && !location.isNull() && request_.followRedirects) return redirect(location);

    const QByteArray body = std::exchange(response.body, {});
    delivery_->response(response);
    if (!request_.sink) {
      if (!body.isEmpty()) delivery_->data(body);
    } else if (!request_.sink->begin(response) ||
               !request_.sink->take(body.constData(), static_cast<size_t>(body.size()))) {
      delivery_->end({kHttpErrorDomain, httpUnknown, {}, {}});
    }
    delivery_->end({});
  }

  void redirect(const QByteArray& location) {
    const int redirects = request_.properties.value(kRedirects).toInt() + 1;
    if (redirects > kMostRedirects) {
      return delivery_->end({kHttpErrorDomain, httpTooManyRedirects, {}, {}});
    }
    const QUrl from(request_.url);
    const QUrl to = from.resolved(QUrl::fromEncoded(location));
    HttpRequest next = request_;
    next.url = QString::fromLatin1(to.toEncoded());
    next.properties.insert(kRedirects, redirects);
    // Credentials stay with their host; the jar's cookies are chosen anew.
    const bool leaves = to.authority() != from.authority() || to.scheme() != from.scheme();
    next.headers.removeIf([&](const auto& header) {
      const QByteArray name = header.first.toLower();
      return name == "cookie" ? leaves || next.sendsJarCookies : leaves && name == "authorization";
    });
    relay(next, false);
  }

  void relay(const HttpRequest& request, bool reports) {
    const auto report = [sdk = reports ? sdk_ : nullptr, cmd = commandOf(request)](int code) {
      if (!sdk) return;
      sdk->reportData(
          {.cmd = cmd.toStdString(), .sdkversion = "", .qelcode = code + kReportOffset});
    };
    const auto delivery = delivery_;
    const auto call = HttpClient().start(
        request, {.response =
                      [=](const HttpResponse& response) {
                        report(response.status);
                        delivery->response(response);
                      },
                  .data = [=](const QByteArray& piece) { delivery->data(piece); },
                  .sent = [=](int64_t sent, int64_t total) { delivery->sent(sent, total); },
                  .end =
                      [=](const Error& error) {
                        if (error) report(error.code);
                        delivery->end(error);
                      }});
    stopWith([call] { call->abandon(); });
  }

  /// Adds a way to stop what is running, and stops all of it when the load has ended.
  void stopWith(Block stop) {
    std::unique_lock lock(mutex_);
    if (stop) stops_.push_back(std::move(stop));
    if (!delivery_->hasEnded()) return;
    const std::vector<Block> stops = std::exchange(stops_, {});
    lock.unlock();
    for (const Block& each : stops) each();
  }

  const HttpRequest request_;
  const std::shared_ptr<QelSDK> sdk_;
  const std::shared_ptr<HttpDelivery> delivery_;
  std::mutex mutex_;
  std::vector<Block> stops_;
};

}  // namespace

bool QelURLProtocol::canInitWithRequest(const HttpRequest& request) {
  return !request.properties.contains(kHandled) && shouldUseQel(request);
}

bool QelURLProtocol::shouldUseQel(const HttpRequest& request) {
  const auto decide = [&](bool takes, const char* reason) {
    log(LogLevel::debug, "QEL",
        "request " + commandOf(request) + (takes ? " use qel" : " won't use qel") + " because " +
            reason);
    return takes;
  };
  if (request.properties.value(kShouldUseQel).toBool()) {
    return decide(true, "it has ShouldUseQel sign");
  }
  const auto sdk = sdk_.get();
  if (sdk && canMatchAnyRegex(request.url, sdk->urlBlackList())) {
    return decide(false, "it's in black list");
  }
  if (sdk && canMatchAnyRegex(request.url, sdk->urlWhiteList())) {
    return decide(true, "it's in white list");
  }
  return decide(false, "it's not in white list");
}

bool QelURLProtocol::canMatchAnyRegex(const QString& text, const QStringList& patterns) {
  const std::lock_guard lock(mutex_);
  return std::ranges::any_of(patterns, [&](const QString& pattern) {
    auto regex = compiled_.find(pattern);
    if (regex == compiled_.end()) {
      regex = compiled_.insert(pattern, QRegularExpression(pattern));
      if (!regex->isValid()) {
        log(LogLevel::error, "QEL",
            "create regex error, pattern " + pattern + ", error " + regex->errorString());
      }
    }
    return regex->isValid() && regex->match(text).hasMatch();
  });
}

std::shared_ptr<HttpCall> QelURLProtocol::start(const HttpRequest& request, HttpEvents events,
                                                const Queue& queue) {
  const auto sdk = sdk_.get();
  const auto load = std::make_shared<Load>(request, sdk, std::move(events), queue);
  if (sdk && sdk->isSetUp() && !sdk->needDisableQel()) {
    load->sendOverLink();
    return load;
  }
  log(LogLevel::debug, "QEL",
      QStringLiteral("request %1 won't use qel to send because qel is fail, currentTime %2")
          .arg(commandOf(request), QString::number(base::clock().wallSeconds())));
  if (sdk) sdk->reset(true);
  load->sendDirectly();
  return load;
}
