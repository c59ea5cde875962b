#pragma once

#include <QVariantMap>

#include "platform/ui/Object.h"

class APIBase;

namespace openplatform {

/// The SDK's switches: kept in a file, and fetched from the platform now and then. Main thread.
class ConfigManager : public ui::Object {
 public:
  /// What the server says about the web share page. The numbers are stored.
  enum class WebShare { undecided = 0, allowed = 1, forbidden = 2 };

  static ConfigManager& GetInstance();
  ConfigManager();

  /// As the app gave it.
  QString appid;
  /// The app's own wish; counts while the server is undecided.
  bool sdkWebViewConfigEnable = false;

  const QVariantMap& config() const { return config_; }
  bool isDataReportEnable() const;
  WebShare getServerSDKWebKXShare() const;
  void updateServerSDKWebKXShare(WebShare decision);
  bool usesWebSharePage() const;

  void requestConfig();
  void requestSDKWebViewConfig();
  /// Both requests, when the refresh period has passed since the last save.
  void updateConfig();

 private:
  void takePolicy(const QVariantMap& answer);
  void takeShareLimit(const QVariantMap& answer);
  void saveLocalConfig();

  QVariantMap config_;
  /// The latest of each kind.
  std::shared_ptr<APIBase> policyCall_;
  std::shared_ptr<APIBase> shareLimitCall_;
};

}  // namespace openplatform
