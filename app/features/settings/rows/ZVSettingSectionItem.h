#pragma once

#include "app/features/settings/rows/ZVSettingItem.h"

/// A group of settings rows under a title. Main thread.
class ZVSettingSectionItem {
 public:
  using Items = std::vector<std::shared_ptr<ZVSettingItem>>;

  ZVSettingSectionItem(QString title, Items settingItems)
      : title_(std::move(title)), settingItems_(std::move(settingItems)) {}

  const QString& title() const { return title_; }
  const Items& settingItems() const { return settingItems_; }
  /// Made at the first call.
  const ui::ViewPtr& sectionHeaderView();

 private:
  QString title_;
  Items settingItems_;
  ui::ViewPtr sectionHeaderView_;
};
