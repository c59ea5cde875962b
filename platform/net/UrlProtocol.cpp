#include "platform/net/UrlProtocol.h"

#include <QSet>
#include <mutex>

#include "base/Process.h"

namespace platform {
namespace {

struct Registry {
  std::mutex mutex;
  QList<std::shared_ptr<UrlProtocol>> protocols;
};

}  // namespace

bool isHopByHop(const QByteArray& name) {
  static const QSet<QByteArray> names{"connection",
                                      "expect",
                                      "host",
                                      "keep-alive",
                                      "proxy-authorization",
                                      "proxy-connection",
                                      "te",
                                      "transfer-encoding",
                                      "upgrade"};
  return names.contains(name.toLower());
}

void UrlProtocol::add(std::shared_ptr<UrlProtocol> protocol) {
  Registry& registry = *base::shared<Registry>();
  const std::lock_guard lock(registry.mutex);
  if (!registry.protocols.contains(protocol)) registry.protocols.prepend(std::move(protocol));
}

void UrlProtocol::remove(const std::shared_ptr<UrlProtocol>& protocol) {
  Registry& registry = *base::shared<Registry>();
  const std::lock_guard lock(registry.mutex);
  registry.protocols.removeAll(protocol);
}

std::shared_ptr<UrlProtocol> UrlProtocol::forRequest(const HttpRequest& request) {
  Registry& registry = *base::shared<Registry>();
  std::unique_lock lock(registry.mutex);
  const auto protocols = registry.protocols;
  lock.unlock();
  for (const auto& protocol : protocols) {
    if (protocol->canInitWithRequest(request)) return protocol;
  }
  return nullptr;
}

}  // namespace platform
