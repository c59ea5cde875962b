#pragma once

#include "platform/foundation/NotificationCenter.h"
#include "platform/ui/controls/Control.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Label.h"

/// The floating button "动态有更新". Without a network it is transparent. Main thread.
class ZVFeedRefreshView final : public ui::Control {
 public:
  static constexpr QSizeF kSize{138, 38};

  ZVFeedRefreshView();

  void layout() override;

 private:
  void networkStatusDidChanged();

  const std::shared_ptr<ui::ImageView> bgImageView_;
  const std::shared_ptr<ui::ImageView> iconImageView_;
  const std::shared_ptr<ui::Label> textLabel_;
  platform::Observer observer_{this};
};
