#include "sdk/transfer/download/testing/InProcessDownloads.h"

#include "base/RandomSource.h"
#include "platform/foundation/text/Url.h"
#include "platform/net/HttpDelivery.h"
#include "service/content/DownloadEndpoint.h"

using platform::HttpDelivery;

namespace {

using Kind = service::ContentFault::Kind;

constexpr size_t kPiece = 100'000;

base::HttpRequest toHttp(const platform::HttpRequest& request) {
  const QString rest = platform::Url(request.url).rest().mid(2);
  base::HttpRequest http{"GET", rest.mid(rest.indexOf('/')).toStdString(), {}, {}};
  for (const auto& [name, value] : request.headers) {
    http.headers.emplace(name.toStdString(), value.toStdString());
  }
  return http;
}

platform::HttpResponse toPhone(const base::HttpResponse& response) {
  platform::HttpResponse result;
  result.status = response.status;
  for (const auto& [name, value] : response.headers) {
    result.headers.append({QByteArray::fromStdString(name), QByteArray::fromStdString(value)});
  }
  return result;
}

service::ContentFault drawFault() {
  const Kind kinds[] = {Kind::errorHeader, Kind::status, Kind::cutOff, Kind::wrongRange,
                        Kind::ignoreRange};
  return {.kind = kinds[base::random().below(5)],
          .value = static_cast<int64_t>(1 + base::random().below(600'000))};
}

}  // namespace

/// One answer on its way, piece by piece.
class InProcessDownloads::Transfer : public std::enable_shared_from_this<Transfer> {
 public:
  Transfer(InProcessDownloads& owner, std::shared_ptr<HttpDelivery> delivery,
           std::shared_ptr<platform::HttpSink> sink)
      : owner_(owner), delivery_(std::move(delivery)), sink_(std::move(sink)) {}

  void later(base::Block next) {
    const auto most = static_cast<uint64_t>(owner_.conditions_.slowest.count()) + 1;
    owner_.network_->postAfter(base::Millis(base::random().below(most)),
                               [self = shared_from_this(), next = std::move(next)] {
                                 if (!self->delivery_->hasEnded()) next();
                               });
  }

  void end(int code) {
    delivery_->end(code ? platform::Error{platform::kHttpErrorDomain, code, {}, {}}
                        : platform::Error());
  }

  void answer(const platform::HttpRequest& request) {
    ++owner_.transfers_;
    if (!request.connectTo.isEmpty() && request.connectTo == owner_.conditions_.deadAddress) {
      return end(platform::httpRefused);
    }
    std::optional<service::ContentFault> fault;
    if (base::random().below(100) < owner_.conditions_.faults) fault = drawFault();
    if (fault && fault->kind == Kind::status) {
      if (begin({.status = 502})) take("<html>Bad gateway</html>");
      return end(0);
    }
    served_ = owner_.content_.downloads().answer(toHttp(request), fault);
    if (!begin(toPhone(served_.head))) return end(platform::httpUnknown);
    const QByteArray body = QByteArray::fromStdString(served_.head.body);  // of a thumbnail
    if (!body.isEmpty() && !take(body)) return end(platform::httpUnknown);
    left_ = served_.content ? served_.length : 0;
    if (fault && fault->kind == Kind::cutOff && fault->value < left_) {
      left_ = fault->value;
      isCutOff_ = true;
    }
    later([this] { sendPiece(); });
  }

 private:
  bool begin(const platform::HttpResponse& response) {
    delivery_->response(response);
    return !sink_ || sink_->begin(response);
  }
  bool take(const QByteArray& piece) {
    if (sink_) return sink_->take(piece.constData(), static_cast<size_t>(piece.size()));
    delivery_->data(piece);
    return true;
  }

  void sendPiece() {
    if (left_ == 0) return end(isCutOff_ ? platform::httpConnectionLost : 0);
    QByteArray piece(static_cast<qsizetype>(std::min<int64_t>(left_, kPiece)), '\0');
    served_.content->readAt(served_.from, piece.data(), static_cast<size_t>(piece.size()));
    served_.from += piece.size();
    left_ -= piece.size();
    if (!take(piece)) return end(platform::httpUnknown);
    later([this] { sendPiece(); });
  }

  InProcessDownloads& owner_;
  const std::shared_ptr<HttpDelivery> delivery_;
  const std::shared_ptr<platform::HttpSink> sink_;
  service::ServedFile served_;
  int64_t left_ = 0;
  bool isCutOff_ = false;
};

std::shared_ptr<platform::HttpCall> InProcessDownloads::start(const platform::HttpRequest& request,
                                                              platform::HttpEvents events,
                                                              const platform::Queue& queue) {
  class Call final : public platform::HttpCall {
   public:
    Call(std::shared_ptr<HttpDelivery> delivery, base::ExecutorPtr network)
        : delivery_(std::move(delivery)), network_(std::move(network)) {}
    void cancel() override {
      // Where the sink works, so that it is told nothing after the end.
      network_->post([delivery = delivery_] {
        delivery->end({platform::kHttpErrorDomain, platform::httpCancelled, {}, {}});
      });
    }
    void abandon() override { delivery_->abandon(); }

   private:
    const std::shared_ptr<HttpDelivery> delivery_;
    const base::ExecutorPtr network_;
  };
  const auto delivery = std::make_shared<HttpDelivery>(std::move(events), queue);
  const auto transfer = std::make_shared<Transfer>(*this, delivery, request.sink);
  transfer->later([transfer = transfer.get(), request] { transfer->answer(request); });
  return std::make_shared<Call>(delivery, network_);
}
