#include "app/shared/screens/ThemeConstant.h"

#include "app/shared/views/Colors.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Theme.h"

using ui::Image;

Image ThemeConstant::imageForNavigationBarBackground() {
  const Image image = Image::named("navbar_bg");
  return image.withCapInsets({0, 0, 0, image.size().height() - 1});
}

void applyAppearance() {
  ui::Theme& theme = ui::Theme::shared();
  theme.tabFont = ui::systemFont(10);
  theme.tabTitle = ThemeConstant::colorForTabBarTitle();
  theme.selectedTabTitle = ThemeConstant::colorForTabBarTitleHighlighted();
  theme.toolBarTint = colors::toolBar;
  theme.backIndicator = Image::named("navbar_ic_back");
  ui::BarLook& bar = theme.navigationBar;
  bar.tint = Qt::white;
  bar.background = ui::Theme::tint;
  bar.backgroundImage = ThemeConstant::imageForNavigationBarBackground();
  bar.shadow = false;
  bar.titleColor = ThemeConstant::colorForNavigationBarTitle();
  bar.titleFont = ui::systemFont(17);
}

void setBadgeStyle(ui::TabBar& bar, BadgeStyle style, int value, int index) {
  if (style == BadgeStyle::dot) return bar.setDot(index, true);
  const QString number = value < 100 ? QString::number(value) : QStringLiteral("...");
  bar.setBadge(index, style == BadgeStyle::number ? number : QString());
}
