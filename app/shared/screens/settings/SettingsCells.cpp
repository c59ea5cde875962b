#include "app/shared/screens/settings/SettingsCells.h"

#include "app/shared/views/Colors.h"
#include "platform/ui/view/ImageView.h"

SettingsBaseTableViewCell::SettingsBaseTableViewCell(ui::TableCellStyle style) : TableCell(style) {
  setShowsPressedColor(true);
}

void SettingsBaseTableViewCell::setShowsPressedColor(bool shows) {
  if (!shows) return setSelectedBackground(nullptr);
  const auto pressed = std::make_shared<ui::View>();
  pressed->setBackgroundColor(colors::pressedRow);
  setSelectedBackground(pressed);
}

void SettingsBaseTableViewCell::showArrow() {
  const auto arrow = std::make_shared<ui::ImageView>(ui::Image::named("listview_ic_index"));
  arrow->setContentMode(ui::ContentMode::center);
  arrow->setFrame(QRectF(0, 0, 8, 14));
  setAccessoryView(arrow);
}

void SettingsTableViewCell::prepareForReuse() {
  nameLabel()->setText({});
  valueLabel()->setText({});
  setAccessoryView(nullptr);
}

SettingLogOutTableViewCell::SettingLogOutTableViewCell() {
  nameLabel()->setAlignment(Qt::AlignHCenter);
  nameLabel()->setTextColor(ui::Theme::destructive);
}

ZVSettingTableViewCell::ZVSettingTableViewCell(ui::TableCellStyle style)
    : SettingsBaseTableViewCell(style) {
  textLabel()->setTextColor(Qt::black);
  setShowsPressedColor(false);
  showArrow();
}

void ZVSettingTableViewCell::setHighlighted(bool highlighted, bool animated) {
  SettingsBaseTableViewCell::setHighlighted(highlighted, animated);
  setBackgroundColor(highlighted ? selBackgroundColor : normalBackgroundColor);
}
