#pragma once

#include "app/shared/screens/settings/SettingsCells.h"

/// A row of the Me tab: icon, title or banner, red dot, detail and arrow. Main thread.
class ToolBoxNormalTableViewCell final : public SettingsBaseTableViewCell {
 public:
  ToolBoxNormalTableViewCell();

  void setShowsRedDot(bool shows);
  /// Lies where the title would; null for none.
  void setAdView(const ui::ViewPtr& view);

  void layout() override;

 private:
  const std::shared_ptr<ui::ImageView> redDotImageView_;
  ui::ViewPtr adView_;
};
