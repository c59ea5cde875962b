#include "app/features/notes/ZVNoteTitleField.h"

#include "app/shared/views/Colors.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Fonts.h"

ZVNoteTitleField::ZVNoteTitleField() {
  setFont(ui::systemFont(18));
  setTextColor(colors::link);
  setPlaceholder("标题");
  setInsets({16, 0, 16, 0});
}

bool ZVNoteTitleField::tabPressed() {
  pressReturn();
  return true;
}

void ZVNoteTitleField::paint(QPainter& painter, const QRectF& rect) {
  ui::Image::named(isFocused() ? "note_title_bar_bg_selected" : "note_title_bar_bg")
      .draw(painter, rect);
  const QPointF lineStart = rect.bottomLeft() - QPointF(0, 0.5);
  ui::drawHairline(painter, lineStart, lineStart + QPointF(rect.width(), 0), ui::Theme::separator);
  TextField::paint(painter, rect);
}

/// One that was cut is full: nothing that is typed would appear in it. So it gives way as a whole,
/// and the next tap finds a letter.
void ZVNoteTitleField::endTracking(const ui::Touch& touch) {
  const bool wasFocused = isFocused();
  TextField::endTracking(touch);
  if (!wasFocused && isFocused() && text().endsWith(u'…')) {
    editor().press(ui::TextEditor::Key::selectAll, false);
  }
}
