#include "app/features/login/LoginControls.h"

#include "app/shared/views/Colors.h"
#include "app/shared/views/controls/PaddingTextField.h"
#include "app/shared/views/drawing/ImageResize.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Screen.h"

namespace login {
namespace {

ui::Control::Handler handlerOf(std::function<void()> action) {
  return [action = std::move(action)](ui::Control&) { action(); };
}

ui::Image stretchable(const QString& picture) {
  return autoResizableImage(ui::Image::named(picture));
}

std::shared_ptr<ui::Button> titledButton(const QString& title, double fontSize, const QColor& color,
                                         std::function<void()> action) {
  auto button = std::make_shared<ui::Button>(title, handlerOf(std::move(action)));
  button->setFont(ui::systemFont(fontSize));
  button->setTitleColor(color);
  return button;
}

}  // namespace

ui::Pin acrossPage(const ui::ViewPtr& view) {
  return ui::Pin(view).left(kMargin).right(kMargin);
}

void drawAsBox(ui::View& view) {
  view.setBackgroundColor(Qt::white);
  view.setCornerRadius(5);
  view.setClips(true);
  view.setBorder(ui::Screen::main().pixel(), colors::faint);
}

std::shared_ptr<ui::Button> blueButton(const QString& title, std::function<void()> action) {
  auto button = titledButton(title, 17, Qt::white, std::move(action));
  button->setTitleColor(Qt::white, ui::ButtonState::disabled);
  button->setBackgroundImage(stretchable("btn_blue.png"));
  button->setBackgroundImage(stretchable("btn_blue_pressed"), ui::ButtonState::highlighted);
  button->setBackgroundImage(stretchable("btn_blue_disable.png"), ui::ButtonState::disabled);
  button->setDimsWhenPressed(false);
  return button;
}

std::shared_ptr<ui::Button> whiteButton(const QString& title, std::function<void()> action) {
  auto button = titledButton(title, 16, colors::button, std::move(action));
  button->setBackgroundImage(stretchable("btn_setting_item.png"));
  drawAsBox(*button);
  return button;
}

std::shared_ptr<ui::Button> linkButton(const QString& title, std::function<void()> action) {
  auto button = titledButton(title, 13, colors::button, std::move(action));
  button->setHitInsets({0, -10, 0, -10});
  return button;
}

std::shared_ptr<ui::Button> pictureButton(const QString& picture, std::function<void()> action) {
  auto button =
      std::make_shared<ui::Button>(ui::Image::named(picture), handlerOf(std::move(action)));
  button->setHitInsets({-6, -10, -6, -10});
  return button;
}

std::shared_ptr<ui::Label> centeredLabel(const QString& text, const QFont& font,
                                         const QColor& color) {
  auto label = std::make_shared<ui::Label>(text, font, color);
  label->setAlignment(Qt::AlignHCenter);
  label->setLines(0);
  return label;
}

std::shared_ptr<ui::ImageView> pictureView(const QString& picture) {
  return std::make_shared<ui::ImageView>(ui::Image::named(picture));
}

std::shared_ptr<PaddingTextField> boxedField(const QString& placeholder) {
  auto field = std::make_shared<PaddingTextField>();
  field->leftPadding = 10;
  field->setPlaceholder({{placeholder, ui::systemFont(16), colors::faint}});
  field->setClearButton(ui::Showing::whileEditing);
  drawAsBox(*field);
  return field;
}

}  // namespace login
