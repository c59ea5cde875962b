#pragma once

#include "app/services/notices/ZVSplashPolicyModel.h"
#include "platform/ui/view/Image.h"

/// What a splash page shows; by itself, the app's own launch picture. One thread at a time.
class ZVLocalSplashPolicy {
 public:
  virtual ~ZVLocalSplashPolicy() = default;
  virtual ui::Image splashImage() const { return ui::Image::named("AppLaunch"); }
  virtual double showDuration() const { return 2; }
  virtual QString targetUrl() const { return {}; }
};

/// How often a campaign was shown, tapped and skipped, over all starts.
class ZVSplashPolicyStat final : public platform::Record {
 public:
  QString spId;
  int32_t showCount = 0;
  int32_t clickCount = 0;
  int32_t shutCount = 0;

  static const platform::RecordTable& fields();
  const platform::RecordTable& recordTable() const override { return fields(); }
};

/// A campaign with its counts, as it is kept between starts. One thread at a time.
class ZVSplashPolicy final : public ZVLocalSplashPolicy, public platform::Record {
 public:
  explicit ZVSplashPolicy(std::shared_ptr<ZVSplashScreenInfo> item = nullptr)
      : policyItem_(std::move(item)) {}

  /// An empty one when there is none.
  const ZVSplashScreenInfo& policyItem() const;
  /// Made on first use.
  ZVSplashPolicyStat& splashPolicyStat();
  /// Campaigns without a link are never the same.
  bool sameWithSplashPolicy(const ZVSplashPolicy& other) const;

  /// Null until the picture has been downloaded.
  ui::Image splashImage() const override;
  double showDuration() const override { return policyItem().showDuration(); }
  QString targetUrl() const override { return policyItem().targetUrl; }

  static const platform::RecordTable& fields();
  const platform::RecordTable& recordTable() const override { return fields(); }

 private:
  std::shared_ptr<ZVSplashScreenInfo> policyItem_;
  std::shared_ptr<ZVSplashPolicyStat> splashPolicyStat_;
};
