#include "sdk/transfer/download/testing/InProcessDownloads.h"

#include "base/RandomSource.h"
#include "platform/foundation/text/Url.h"
#include "platform/net/HttpDelivery.h"

using platform::HttpDelivery;

namespace {

enum class Fault { refused, badGateway, cutOff, wrongRange, ignoredRange, none };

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

/// A part that begins too late.
void skip(base::HttpResponse& response, int64_t bytes) {
  const auto range = response.headers.find("Content-Range");
  if (!response.part || range == response.headers.end()) return;
  bytes = std::min(bytes, response.part->size - 1);
  response.part->from += bytes;
  response.part->size -= bytes;
  range->second = "bytes " + std::to_string(response.part->from) +
                  range->second.substr(range->second.find('-'));
  response.headers.find("Content-Length")->second = std::to_string(response.part->size);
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
    const bool isFaulty = base::random().below(100) < owner_.conditions_.faults;
    const auto fault = isFaulty ? static_cast<Fault>(base::random().below(5)) : Fault::none;
    const auto bytes = static_cast<int64_t>(isFaulty ? 1 + base::random().below(600'000) : 0);
    base::HttpRequest asked = toHttp(request);
    if (fault == Fault::ignoredRange) asked.headers.erase("Range");
    base::HttpResponse response = owner_.content_.answer(asked);
    if (fault == Fault::refused) response = {403, {{"X-ErrNo", std::to_string(bytes)}}, ""};
    if (fault == Fault::badGateway) response = {502, {}, "<html>Bad gateway</html>"};
    if (fault == Fault::wrongRange) skip(response, bytes);
    if (!begin(toPhone(response))) return end(platform::httpUnknown);
    const QByteArray body = QByteArray::fromStdString(response.body);
    if (!body.isEmpty() && !take(body)) return end(platform::httpUnknown);
    part_ = response.part.value_or(base::FilePart());
    if (fault == Fault::cutOff && bytes < part_.size) {
      part_.size = bytes;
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
    if (part_.size == 0) return end(isCutOff_ ? platform::httpConnectionLost : 0);
    QByteArray piece(static_cast<qsizetype>(std::min<int64_t>(part_.size, kPiece)), '\0');
    part_.file->readAt(part_.from, piece.data(), static_cast<size_t>(piece.size()));
    part_.from += piece.size();
    part_.size -= piece.size();
    if (!take(piece)) return end(platform::httpUnknown);
    later([this] { sendPiece(); });
  }

  InProcessDownloads& owner_;
  const std::shared_ptr<HttpDelivery> delivery_;
  const std::shared_ptr<platform::HttpSink> sink_;
  base::FilePart part_;  // that is still to be sent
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
