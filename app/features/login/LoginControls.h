#pragma once

#include <QString>
#include <memory>

#include "platform/ui/controls/Button.h"
#include "platform/ui/layout/Pin.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Label.h"

class PaddingTextField;

/// The controls that the login and registration pages share. Main thread.
namespace login {

inline constexpr double kMargin = 20;
inline constexpr double kControlHeight = 46;

/// Pins a view between the page's margins.
ui::Pin acrossPage(const ui::ViewPtr& view);
/// White, with round corners and a hairline border.
void drawAsBox(ui::View& view);

/// The main action of a page.
std::shared_ptr<ui::Button> blueButton(const QString& title, std::function<void()> action);
/// A second action beside it.
std::shared_ptr<ui::Button> whiteButton(const QString& title, std::function<void()> action);
std::shared_ptr<ui::Button> linkButton(const QString& title, std::function<void()> action);
std::shared_ptr<ui::Button> pictureButton(const QString& picture, std::function<void()> action);

std::shared_ptr<ui::Label> centeredLabel(const QString& text, const QFont& font,
                                         const QColor& color);
std::shared_ptr<ui::ImageView> pictureView(const QString& picture);
std::shared_ptr<PaddingTextField> boxedField(const QString& placeholder);

}  // namespace login
