#pragma once

#include "sdk/webnet/core/load/RXProtocolWorker.h"

namespace webnet {

struct RXWebViewAnalyticsInfo {
  bool isSucceed = false;
  QString eventName;
  QVariantMap params;
  int64_t elapse = 0;
  int64_t size = 0;
};

/// The library's face towards the app. Main thread, but for the calls that block.
namespace RXWebViewHelper {

inline QString getVersion() {
  return QStringLiteral("2.0.0.0001");
}

/// Starts the library's services and installs its URL protocol. Harmless to repeat.
void startProxyWithWorker(RXProtocolWorker::Maker makeWorker = std::make_unique<RXProtocolWorker>);

/// The user agent of the library's web views that are made from now on.
void setCustomUA(const QString& agent);
void addTrustHost(const QString& url);
/// Offers a whole response for the page that is loading.
void URLCacheDidFetchCacheResponse(const platform::HttpResponse& response, const QString& url);

void preQueryDNS(const QStringList& domains);
void clearDNSCache();
/// These block: for worker queues.
double testDNSTime(const QString& domain);
std::optional<RXWebViewAnalyticsInfo> systemDNSAnalyticsInfo(const QString& url);
std::optional<RXWebViewAnalyticsInfo> rxDNSAnalyticsInfo(const QString& url);

}  // namespace RXWebViewHelper

/// Switches for developers. Main thread.
namespace RXWebViewTest {

void setRXDNSEnabled(bool enabled);
void setWhiteListEnabled(bool enabled);
void setSPDYEnabled(bool enabled);
/// Also checks whether the IP lists have to be fetched again.
void setDebugEnvironmentEnabled(bool enabled);
bool isDebugEnvironmentEnabled();

}  // namespace RXWebViewTest
}  // namespace webnet
