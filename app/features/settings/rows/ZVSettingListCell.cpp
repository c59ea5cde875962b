#include "app/features/settings/rows/ZVSettingListCell.h"

#include "app/shared/views/Colors.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/ImageView.h"

ZVSettingListCell::ZVSettingListCell()
    : SettingsBaseTableViewCell(ui::TableCellStyle::subtitle),
      checkView_(std::make_shared<ui::ImageView>(ui::Image::named("ic_check.png"))) {
  detailLabel()->setFont(ui::systemFont(11));
  detailLabel()->setTextColor(colors::detail);
  switchView_->setTintColor(colors::button);
  switchView_->on(ui::ControlEvent::valueChanged, weakly([this](ui::Control&) { pressed(); }));
  touchGesture_->addTarget(weakly([this](ui::Gesture&) {
    if (type_ == ZVSettingType::check) pressed();
  }));
  addGesture(touchGesture_);
}

void ZVSettingListCell::setupWithItem(const ZVBackupSettingItem& item) {
  setType(item.type());
  textLabel()->setText(item.title());
  detailLabel()->setText(item.subTitle());
  setChecked(item.isSelected());
  setTakesTouches(!item.disabled());
  contentView()->setAlpha(item.disabled() ? 0.5 : 1);
  switchView_->setEnabled(!item.disabled());
  setNeedsLayout();
}

void ZVSettingListCell::setType(ZVSettingType type) {
  type_ = type;
  const bool isOption = type == ZVSettingType::check;
  if (!isOption && type != ZVSettingType::toggle) return;
  setAccessoryView(isOption ? ui::ViewPtr(checkView_) : switchView_);
  setShowsPressedColor(isOption);
  touchGesture_->setEnabled(isOption);
}

void ZVSettingListCell::setChecked(bool checked) {
  checked_ = checked;
  switchView_->setOn(checked);
  checkView_->setHidden(!checked);
}

void ZVSettingListCell::pressed() {
  if (const auto delegate = delegate_.lock()) delegate->settingListCellDidPressed(*this);
}
