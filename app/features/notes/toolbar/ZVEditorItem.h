#pragma once

#include <QTextFormat>

#include "platform/ui/controls/Button.h"

/// What a button of the formatting toolbar does.
enum class ZVEditorItemType {
  bold = 0x4,
  italic = 0x8,
  underline = 0x10,
  album = 0x8000,
  camera = 0x10000,
  bulletedList = 0x20000,
  numberedList = 0x40000,
  checkedBox = 0x80000,
  uncheckedBox = 0x100000,
  hideKeyboard = 0x400000,
};

/// One button in a menu of the formatting toolbar. Main thread.
class ZVEditorItem final : public ui::Button {
 public:
  static constexpr QSizeF kSize{35, 30};

  explicit ZVEditorItem(ZVEditorItemType type);

  ZVEditorItemType type() const { return type_; }
  /// The page's name for its format; null when it stands for none.
  const QString& style() const { return style_; }
  void updateStateWithAttributes(const QTextCharFormat& attributes);

 private:
  const ZVEditorItemType type_;
  QString style_;
};
