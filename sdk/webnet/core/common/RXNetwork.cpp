#include "sdk/webnet/core/common/RXNetwork.h"

#include "platform/net/UrlProtocol.h"

namespace webnet {

void removeHeader(platform::HttpHeaders& headers, const QByteArray& name) {
  headers.removeIf(
      [&](const auto& each) { return each.first.compare(name, Qt::CaseInsensitive) == 0; });
}

void setHeader(platform::HttpHeaders& headers, const QByteArray& name, const QByteArray& value) {
  removeHeader(headers, name);
  headers.append({name, value});
}

std::shared_ptr<platform::HttpCall> RXNetwork::start(platform::HttpRequest request,
                                                     platform::HttpEvents events,
                                                     const platform::Queue& queue) {
  request.followRedirects = false;
  request.properties[kHandledKey] = true;
  // The request that the protocol was given has been through the cookie jar.
  request.properties[platform::kManagesCookies] = true;
  events.end = [ended = std::move(events.end), url = request.url](platform::Error error) {
    if (error) error.details["failingURL"] = url;
    ended(error);
  };
  return platform::HttpClient().start(request, std::move(events), queue);
}

}  // namespace webnet
