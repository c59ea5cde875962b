#pragma once

#include "platform/net/HttpClient.h"

namespace webnet {

/// A request property: the library has taken it already.
inline const QString kHandledKey = QStringLiteral("RXProxyURLProtocolHandledKey");

/// Both ignore the name's case.
void removeHeader(platform::HttpHeaders& headers, const QByteArray& name);
void setHeader(platform::HttpHeaders& headers, const QByteArray& name, const QByteArray& value);

/// The direct transfer to an origin. Any thread.
namespace RXNetwork {

/// A redirect is a response like any other. A certificate is always checked against the URL's host,
/// and errors name the URL in their details.
std::shared_ptr<platform::HttpCall> start(platform::HttpRequest request,
                                          platform::HttpEvents events,
                                          const platform::Queue& queue);

}  // namespace RXNetwork
}  // namespace webnet
