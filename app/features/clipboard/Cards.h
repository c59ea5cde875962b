#pragma once

#include "platform/ui/controls/Button.h"

/// Cards with texts and the buttons below them, of which the clipboard's pages are made. Main
/// thread.
namespace clipboard {

inline constexpr auto kNoNetworkTip = "网络未连接，请检查网络后再试";
inline constexpr double kMargin = 15;
inline constexpr double kButtonHeight = 44;

/// The white card that holds a page's text. Its children take touches.
ui::ViewPtr makeCard();
/// The picture and text of a card without content.
std::shared_ptr<ui::Button> emptyState(const QString& text);
std::shared_ptr<ui::Button> blueButton(const QString& title, std::function<void()> action);
std::shared_ptr<ui::Button> whiteButton(const QString& title, std::function<void()> action);
/// Lays the card over the parent, and the buttons side by side below it.
void addCardOverButtons(ui::View& parent, const ui::ViewPtr& card,
                        const std::vector<ui::ViewPtr>& buttons);

}  // namespace clipboard
