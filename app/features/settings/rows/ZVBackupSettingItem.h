#pragma once

#include "app/features/settings/rows/ZVSettingItem.h"

/// A row of the backup settings: reads its setting when it is made, and writes it at once. Main
/// thread.
class ZVBackupSettingItem final : public ZVSettingItem {
 public:
  explicit ZVBackupSettingItem(ZVSettingName name);

  bool isSelected() const { return selected_; }
  void setSelected(bool selected);

 private:
  bool selected_ = false;
};
