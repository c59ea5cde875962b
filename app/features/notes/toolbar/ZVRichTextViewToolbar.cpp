#include "app/features/notes/toolbar/ZVRichTextViewToolbar.h"

#include "app/shared/views/drawing/ImageResize.h"
#include "platform/ui/view/Screen.h"
#include "platform/ui/view/Window.h"

using enum ZVEditorItemType;

namespace {

constexpr double kHeight = 46;
constexpr double kButtonWidth = 24;

}  // namespace

ZVRichTextViewToolbar::ZVRichTextViewToolbar()
    : ImageView(stretchableImageByCenter(ui::Image::named("note_bar_bg"))),
      overlap_(std::make_shared<ZVTextViewToolbarOverlap>()) {
  setFrame({0, 0, ui::Screen::main().size().width(), kHeight});
  setTakesTouches(true);
  addMenu("note_font", 30, {bold, italic, underline});
  addMenu("note_group", 84, {numberedList, bulletedList});
  addMenu("note_checkbox", 138, {uncheckedBox, checkedBox});
  addMenu("note_image", 192, {album, camera});
  const auto keyboard = addBarButton("note_keyboard", width() - 12 - kButtonWidth);
  keyboard->setResizing(ui::kFlexibleLeft);
  keyboard->onTap(weakly([this](ui::Control&) { itemAction(hideKeyboard, false); }));
}

ZVRichTextViewToolbar::~ZVRichTextViewToolbar() {
  resignEditingstatus();
}

std::shared_ptr<ui::Button> ZVRichTextViewToolbar::addBarButton(const QString& picture, double x) {
  const auto button = add(std::make_shared<ui::Button>(ui::Image::named(picture + "_normal")));
  button->setImage(ui::Image::named(picture + "_click"), ui::ButtonState::highlighted);
  button->setFrame({x, 0, kButtonWidth, kHeight});
  button->setHitInsets({-12, 0, -12, 0});
  button->setTakesDoubleClicks(false);  // the second click would close the menu
  return button;
}

void ZVRichTextViewToolbar::addMenu(const QString& picture, double x,
                                    const std::vector<ZVEditorItemType>& types) {
  ZVTextViewToolbarOverlap::Items menu;
  for (const ZVEditorItemType type : types) {
    const auto item = menu.emplace_back(std::make_shared<ZVEditorItem>(type));
    item->onTap(
        weakly([this, type](ui::Control& tapped) { itemAction(type, tapped.isSelected()); }));
    items_.push_back(item);
  }
  addBarButton(picture, x)->onTap(weakly([this, menu, x](ui::Control&) {
    if (window()) overlap_->showMenuItems(menu, *window(), convert(QPointF(x, 0), window()));
  }));
}

void ZVRichTextViewToolbar::itemAction(ZVEditorItemType type, bool isSelected) {
  shouldDisableUnderline_ = isSelected && type == underline;
  if (const auto delegate = delegate_.lock()) delegate->didSelectItem(*this, type);
}

void ZVRichTextViewToolbar::updateStateWithStyles(const QStringList& styles) {
  const bool hidesUnderline = std::exchange(shouldDisableUnderline_, false);
  for (const auto& item : items_) {
    const bool isHidden = hidesUnderline && item->type() == underline;
    item->setSelected(!isHidden && !item->style().isNull() && styles.contains(item->style()));
  }
}

void ZVRichTextViewToolbar::updateStateWithAttributes(const QTextCharFormat& attributes) {
  for (const auto& item : items_) item->updateStateWithAttributes(attributes);
}
