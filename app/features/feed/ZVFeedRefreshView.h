#pragma once

#include "platform/foundation/NotificationCenter.h"
#include "platform/foundation/queues/DelayedCalls.h"
#include "platform/ui/controls/Control.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Label.h"

/// The floating button "动态有更新". It asks the service whether the feed has changed and shows
/// itself when it has; without a network it is transparent. Main thread.
class ZVFeedRefreshView final : public ui::Control {
 public:
  static constexpr QSizeF kSize{138, 38};

  ZVFeedRefreshView();

  void checkForUpdates();
  /// The feed is being loaded anew: hides, and checks once after the service's interval.
  void hideUntilNextCheck();

  void layout() override;

 private:
  void networkStatusDidChanged();

  const std::shared_ptr<ui::ImageView> bgImageView_;
  const std::shared_ptr<ui::ImageView> iconImageView_;
  const std::shared_ptr<ui::Label> textLabel_;
  double checkInterval_ = 60;
  uint64_t reloads_ = 0;  // a check that a reload has overtaken is dropped
  platform::DelayedCalls calls_;
  platform::Observer observer_{this};
};
