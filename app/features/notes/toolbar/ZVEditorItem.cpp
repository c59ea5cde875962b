#include "app/features/notes/toolbar/ZVEditorItem.h"

using enum ZVEditorItemType;

namespace {

constexpr struct {
  ZVEditorItemType type;
  const char* picture;
  const char* style;
} kLooks[] = {
    {bold, "note_font_strong", "bold"},
    {italic, "note_font_italic", "italic"},
    {underline, "note_font_underline", "underline"},
    {album, "note_image_choose"},
    {camera, "note_image_photo"},
    {bulletedList, "note_group_like_dot", "unorderedList"},
    {numberedList, "note_group_like_num", "orderedList"},
    {checkedBox, "note_checkbox_normal"},
    {uncheckedBox, "note_checkbox_unselected"},
};

}  // namespace

ZVEditorItem::ZVEditorItem(ZVEditorItemType type) : type_(type) {
  setFrame({{}, kSize});
  for (const auto& look : kLooks) {
    if (look.type != type) continue;
    setImage(ui::Image::named(look.picture));
    style_ = look.style;
  }
  const ui::Image marked = ui::Image::named("note_menu_item_selected_click");
  setBackgroundImage(marked, ui::ButtonState::highlighted);
  setBackgroundImage(marked, ui::ButtonState::selected);
}

void ZVEditorItem::updateStateWithAttributes(const QTextCharFormat& attributes) {
  if (type_ == bold) setSelected(attributes.font().bold());
  if (type_ == underline) setSelected(attributes.fontUnderline());
  if (type_ == italic) {
    setSelected(attributes.fontItalic() || attributes.hasProperty(QTextFormat::TextBaselineOffset));
  }
}
