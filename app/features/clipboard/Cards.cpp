#include "app/features/clipboard/Cards.h"

#include "app/shared/views/Colors.h"
#include "platform/ui/layout/Pin.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Screen.h"

namespace clipboard {
namespace {

constexpr double kButtonGap = 10;

void addBorder(ui::View& view) {
  view.setCornerRadius(5);
  view.setBorder(ui::Screen::main().pixel(), ui::Theme::separator);
}

std::shared_ptr<ui::Button> makeButton(const QString& title, std::function<void()> action,
                                       const char* normal, const char* pressed) {
  auto button =
      std::make_shared<ui::Button>(title, [action = std::move(action)](ui::Control&) { action(); });
  button->setFont(ui::systemFont(16));
  button->setBackgroundImage(ui::Image::named(normal));
  button->setBackgroundImage(ui::Image::named(pressed), ui::ButtonState::highlighted);
  return button;
}

}  // namespace

ui::ViewPtr makeCard() {
  const auto card = std::make_shared<ui::ImageView>(ui::Image::named("bg_clipboard"));
  card->setTakesTouches(true);
  addBorder(*card);
  return card;
}

std::shared_ptr<ui::Button> emptyState(const QString& text) {
  auto button = std::make_shared<ui::Button>(text);
  button->setImage(ui::Image::named("empty_clipboard"));
  button->setStacked(true, 16);
  button->setFont(ui::systemFont(15));
  button->setTitleColor(colors::faint);
  return button;
}

std::shared_ptr<ui::Button> blueButton(const QString& title, std::function<void()> action) {
  auto button =
      makeButton(title, std::move(action), "btn_blue.png", "clipboard_btn_blue_pressed.png");
  button->setBackgroundImage(ui::Image::named("btn_blue_disable.png"), ui::ButtonState::disabled);
  button->setTitleColor(Qt::white);
  button->setTitleColor(Qt::white, ui::ButtonState::disabled);
  return button;
}

std::shared_ptr<ui::Button> whiteButton(const QString& title, std::function<void()> action) {
  auto button = makeButton(title, std::move(action), "btn_white.png", "btn_white_pressed.png");
  button->setTitleColor(colors::button);
  addBorder(*button);
  return button;
}

void addCardOverButtons(ui::View& parent, const ui::ViewPtr& card,
                        const std::vector<ui::ViewPtr>& buttons) {
  ui::Pin(parent.add(card)).edges({kMargin, kMargin, kMargin, kButtonHeight + 2 * kMargin});
  const ui::View* before = nullptr;
  for (const ui::ViewPtr& button : buttons) {
    ui::Pin pin(parent.add(button));
    pin.bottom(kMargin).height(kButtonHeight);
    if (before) {
      pin.after(before, kButtonGap).to(ui::Attribute::width, before, ui::Attribute::width);
    } else {
      pin.left(kMargin);
    }
    if (button == buttons.back()) pin.right(kMargin);
    before = button.get();
  }
}

}  // namespace clipboard
