#pragma once

#include <memory>

class ZVSplashPolicy;
class ZVSplashPolicyModel;
class ZVSplashPolicyStat;

namespace shell {

/// Keeps the operations service's current splash campaign and its picture on the phone, so that a
/// later start can show it without waiting. On the main thread; lives as long as the process.
class SplashCampaign {
 public:
  /// Null unless the campaign runs now and its picture is here.
  std::shared_ptr<ZVSplashPolicy> availableSplashScreenInfo();
  /// Asks the service, unless it has answered in this process.
  void refreshOnce();
  /// Stores and reports the counts of a campaign whose page has closed.
  void didShow(const std::shared_ptr<ZVSplashPolicy>& policy);

 private:
  const std::shared_ptr<ZVSplashPolicy>& currentSplashPolicy();
  void request(const ZVSplashPolicyStat* report);
  void updateSplashWithAdvenoStrategy(const std::shared_ptr<ZVSplashPolicyModel>& item);
  void updateSplashPolicy(const std::shared_ptr<ZVSplashPolicy>& policy);
  void downloadSplashImageFileIfNeeded();

  std::shared_ptr<ZVSplashPolicy> splashPolicy_;
  bool isLoaded_ = false;
};

}  // namespace shell
