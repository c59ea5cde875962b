#pragma once

#include "app/features/settings/rows/ZVBackupSettingItem.h"
#include "app/shared/screens/settings/SettingsCells.h"
#include "platform/ui/controls/Switch.h"
#include "platform/ui/touch/TapGesture.h"

class ZVSettingListCell;

class ZVSettingListCellDelegate {
 public:
  virtual ~ZVSettingListCellDelegate() = default;
  /// An option was tapped or a switch flipped; the cell's indexPath() tells the row.
  virtual void settingListCellDidPressed(ZVSettingListCell&) {}
};

/// A row of the backup settings: a title and an explanation, with a switch or a check mark. Main
/// thread.
class ZVSettingListCell final : public SettingsBaseTableViewCell {
 public:
  ZVSettingListCell();

  void setDelegate(ui::Weak<ZVSettingListCellDelegate> delegate) { delegate_ = delegate; }
  /// A disabled item is dimmed and takes no touches.
  void setupWithItem(const ZVBackupSettingItem& item);

  ZVSettingType type() const { return type_; }
  void setType(ZVSettingType type);
  bool checked() const { return checked_; }
  void setChecked(bool checked);
  const std::shared_ptr<ui::Switch>& switchView() const { return switchView_; }

 private:
  void pressed();

  const std::shared_ptr<ui::ImageView> checkView_;
  const std::shared_ptr<ui::Switch> switchView_ = std::make_shared<ui::Switch>();
  const std::shared_ptr<ui::TapGesture> touchGesture_ = std::make_shared<ui::TapGesture>();
  ui::Weak<ZVSettingListCellDelegate> delegate_;
  ZVSettingType type_ = ZVSettingType::disclosure;
  bool checked_ = false;
};
