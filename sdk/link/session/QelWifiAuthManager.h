#pragma once

#include <memory>
#include <string>

#include "sdk/link/core/NotificationCenter.h"
#include "sdk/runtime/CXPHttpClient.h"

class QelContext;

class QelWifiAuthCallback {
 public:
  virtual ~QelWifiAuthCallback() = default;
  /// The Wi-Fi shows a page of its own until somebody signs in there.
  virtual void didWifiNeedAuth() = 0;
};

/// Finds out whether a Wi-Fi lets us through: fetches a small known text over plain HTTP whenever
/// the phone joins one. Only two foreign responses in a row count. On the SDK task, but for
/// setCallback() and start().
class QelWifiAuthManager final : public Observer,
                                 private IHttpClientSink,
                                 public std::enable_shared_from_this<QelWifiAuthManager> {
 public:
  explicit QelWifiAuthManager(QelContext* context);

  void init();
  void setCallback(std::weak_ptr<QelWifiAuthCallback> callback);
  /// Does nothing off Wi-Fi.
  void start();

  void notify(const std::string& name, const std::any& payload) override;
  const char* observerName() const override { return "QelWifiAuthManager"; }

 private:
  void OnDownloadComplete(IHttpClient& client, HttpResult result) override;
  void OnRedirected(IHttpClient& client, std::string& url) override;

  void probe();
  void intercepted();
  void reportPortal();

  QelContext* const context_;
  std::weak_ptr<QelWifiAuthCallback> callback_;
  CXPHttpClient client_;
  int hits_ = 0;
};
