#include "sdk/webnet/core/proxy/SPDYProtocol.h"

#include "platform/net/NetworkFacts.h"
#include "sdk/webnet/core/proxy/SPDYSessionManager.h"

namespace webnet {
namespace {

int priorityOf(ResourceType type) {
  using enum ResourceType;
  if (type == mainResource) return 0;
  return type == page || type == script || type == styleSheet ? 1 : 3;
}

}  // namespace

class SPDYProtocol::Call final : public platform::HttpCall {
 public:
  Call(std::shared_ptr<SPDYProtocol> owner, SPDYStreamPtr stream)
      : owner_(std::move(owner)), stream_(std::move(stream)) {}

  void cancel() override {
    stream_->delivery->end({platform::kHttpErrorDomain, platform::httpCancelled});
    drop();
  }
  void abandon() override {
    stream_->delivery->abandon();
    drop();
  }

 private:
  void drop() const {
    owner_->network_.async([owner = owner_, stream = stream_] {
      for (const auto& [server, manager] : owner->managers_) manager->streamCanceled(stream);
    });
  }

  const std::shared_ptr<SPDYProtocol> owner_;
  const SPDYStreamPtr stream_;
};

void SPDYProtocol::watchNetwork() {
  platform::NetworkFacts::whenLost(weak_from_this(), [this] {
    network_.async([self = shared_from_this()] {
      for (const auto& [server, manager] : self->managers_) manager->networkLost();
    });
  });
}

void SPDYProtocol::setSPDYProxy(const QString& server) {
  network_.async([this, self = shared_from_this(), server] {
    auto& manager = managers_[server];
    if (!manager) manager = std::make_shared<SPDYSessionManager>(server, network_);
    current_ = manager;
    if (!platform::NetworkFacts::current().hasSystemProxy) manager->doSpdyPreConnect();
  });
  if (!hadSetSPDYProxy_.exchange(true)) watchNetwork();
}

std::shared_ptr<platform::HttpCall> SPDYProtocol::start(const platform::HttpRequest& request,
                                                        ResourceType type,
                                                        platform::HttpEvents events,
                                                        const platform::Queue& queue) {
  const auto stream = std::make_shared<SPDYStream>(
      SPDYStream{request, priorityOf(type),
                 std::make_shared<platform::HttpDelivery>(std::move(events), queue)});
  network_.async([self = shared_from_this(), stream] {
    if (self->current_) return self->current_->queueStream(stream);
    stream->delivery->end({"SPDYProtocol_Server_IS_NULL", 9999});
  });
  return std::make_shared<Call>(shared_from_this(), stream);
}

}  // namespace webnet
