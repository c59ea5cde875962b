#include "app/shared/views/bars/ZVToolBarItems.h"

#include <cmath>

#include "app/shared/views/Colors.h"
#include "app/shared/views/drawing/ImageColor.h"
#include "platform/ui/controls/Button.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Label.h"

using ui::BarItem;
using ui::Button;
using ui::ButtonState;
using ui::Image;

namespace {

constexpr int kChooseTag = 10001;
constexpr double kEdgeOfTexts = 8;

BarItemPtr imageItem(const char* name, BarAction action) {
  return BarItem::image(Image::named(name), std::move(action));
}

BarItemPtr buttonItem(const std::shared_ptr<Button>& button, QSizeF size, BarAction action) {
  button->setFrame(QRectF(QPointF(), size));
  auto item = BarItem::custom(button);
  button->onTap([weak = std::weak_ptr(item), action = std::move(action)](ui::Control&) {
    if (const auto item = weak.lock(); item && action) action(*item);
  });
  return item;
}

/// Aligned to the right edge of the bar, paler while pressed.
std::shared_ptr<Button> edgeButton(const char* name) {
  const Image image = Image::named(name);
  auto button = std::make_shared<Button>(image);
  button->setImage(imageByApplyingAlpha(image, 0.3), ButtonState::highlighted);
  button->setAlignment(Qt::AlignRight);
  return button;
}

}  // namespace

BarItemPtr shareBarButtonItemWithTaget(BarAction action) {
  return imageItem("bottombar_ic_share", std::move(action));
}
BarItemPtr downloadBarButtonItemWithTaget(BarAction action) {
  return imageItem("bottombar_ic_download", std::move(action));
}
BarItemPtr shareToZelvarBarButtonItemWithTaget(BarAction action) {
  return imageItem("zelvar_down", std::move(action));
}
BarItemPtr renameBarButtonItemWithTaget(BarAction action) {
  return imageItem("rename", std::move(action));
}
BarItemPtr deleteBarButtonItemWithTaget(BarAction action) {
  return imageItem("bottombar_ic_dele", std::move(action));
}
BarItemPtr moreBarButtonItemWithTaget(BarAction action) {
  return imageItem("navbar_ic_more_cd", std::move(action));
}

BarItemPtr favoriteBarButtonItemWithTaget(BarAction action) {
  const Image star = Image::named("bottombar_ic_star");
  const auto button = std::make_shared<Button>(changeColor(star, colors::toolBar));
  button->setImage(changeColor(star, QColor::fromRgbF(0.667f, 0.667f, 0.667f, 0.7f)),
                   ButtonState::disabled);
  button->setImage(Image::named("bottombar_ic_star_selected"), ButtonState::selected);
  button->setHitInsets({-8, -10, -8, -10});  // as large as the other items of the bar
  return buttonItem(button, {24, 24}, std::move(action));
}

BarItemPtr uploadBarButtonItemWithTaget(BarAction action) {
  return buttonItem(edgeButton("navbar_ic_add"), {28, 28}, std::move(action));
}

BarItemPtr editBarButtonItemWithTaget(BarAction action) {
  const QString cancel = QStringLiteral("取消");
  const auto button = edgeButton("navbar_ic_check");
  for (const ButtonState state : {ButtonState::selected, ButtonState::selectedHighlighted}) {
    button->setImage({}, state);
    button->setTitle(cancel, state);
  }
  button->setTitleColor(Qt::white);
  button->setTitleColor(QColor::fromRgbF(1, 1, 1, 0.3f), ButtonState::selectedHighlighted);
  // Pictures lie nearer to the edge than texts do.
  button->setTitleInsets({0, 0, 2 * kEdgeOfTexts, 0});
  button->setHitInsets({-kEdgeOfTexts, 0, 0, 0});
  const double width = ui::measure(cancel, button->titleLabel()->font()).width();
  return buttonItem(button, {std::ceil(width) + 1, 28}, std::move(action));
}

BarItemPtr checkedAllBarButtonItemWithTaget(BarAction action) {
  auto item = BarItem::text(QStringLiteral("全选"), std::move(action));
  item->setSelectedTitle(QStringLiteral("取消全选"));
  return item;
}

BarItemPtr chooseBarButtonItemWithTarget(BarAction action) {
  const auto button = std::make_shared<Button>(Image::named("upload_check_l_off"));
  button->setImage(Image::named("upload_check_l_on"), ButtonState::selected);
  button->setTag(kChooseTag);
  return buttonItem(button, {40, 40}, std::move(action));
}
