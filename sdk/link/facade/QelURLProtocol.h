#pragma once

#include <QHash>
#include <QRegularExpression>
#include <mutex>

#include "platform/foundation/records/Settable.h"
#include "platform/net/UrlProtocol.h"

class QelSDK;

/// Carries the web requests that the server's address lists select over the long connection; while
/// that keeps failing they go out directly. For hosts that register it with platform::UrlProtocol.
/// Any thread. The app does not use it yet.
class QelURLProtocol final : public platform::UrlProtocol {
 public:
  // Properties of a request.
  /// True: taken whatever the lists say.
  static constexpr const char* kShouldUseQel = "ShouldUseQel";
  /// The bytes to send when the request has no body of its own.
  static constexpr const char* kBody = "QelHTTPBody";

  void bindSDKInstance(std::shared_ptr<QelSDK> sdk) { sdk_.set(std::move(sdk)); }

  bool canInitWithRequest(const platform::HttpRequest& request) override;
  std::shared_ptr<platform::HttpCall> start(const platform::HttpRequest& request,
                                            platform::HttpEvents events,
                                            const platform::Queue& queue) override;

 private:
  bool shouldUseQel(const platform::HttpRequest& request);
  /// A pattern that does not compile is logged once and matches nothing.
  bool canMatchAnyRegex(const QString& text, const QStringList& patterns);

  platform::Settable<std::shared_ptr<QelSDK>> sdk_;
  std::mutex mutex_;
  QHash<QString, QRegularExpression> compiled_;
};
