#pragma once

#include "platform/ui/lists/TableCell.h"
#include "platform/ui/view/Label.h"

/// The plain rows of settings pages. Main thread.

/// White, and pale blue while pressed.
class SettingsBaseTableViewCell : public ui::TableCell {
 public:
  explicit SettingsBaseTableViewCell(ui::TableCellStyle style = ui::TableCellStyle::plain);

  void setShowsPressedColor(bool shows);
  /// The small grey arrow of a row that opens a page.
  void showArrow();
};

/// A title with a value at the right, or with an arrow. Reuse clears all three.
class SettingsTableViewCell final : public SettingsBaseTableViewCell {
 public:
  SettingsTableViewCell() : SettingsBaseTableViewCell(ui::TableCellStyle::value) {}

  const std::shared_ptr<ui::Label>& nameLabel() const { return textLabel(); }
  const std::shared_ptr<ui::Label>& valueLabel() const { return detailLabel(); }

  void prepareForReuse() override;
};

/// An action, red and centred.
class SettingLogOutTableViewCell final : public SettingsBaseTableViewCell {
 public:
  SettingLogOutTableViewCell();

  const std::shared_ptr<ui::Label>& nameLabel() const { return textLabel(); }
};

/// A title with an arrow, which changes its background only while it is pressed.
class ZVSettingTableViewCell : public SettingsBaseTableViewCell {
 public:
  explicit ZVSettingTableViewCell(ui::TableCellStyle style = ui::TableCellStyle::plain);

  QColor normalBackgroundColor = Qt::white;
  QColor selBackgroundColor{222, 229, 236};

  void setHighlighted(bool highlighted, bool animated) override;
};
