#include "app/shared/views/bars/ZVNavigationItem.h"

#include <algorithm>

#include "app/shared/views/Colors.h"
#include "platform/ui/controls/Button.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Screen.h"

using ui::BarItem;
using ui::BarItems;
using ui::NavigationItem;

namespace {

constexpr double kTitleSides = 135;  // what buttons take of the bar
constexpr double kSpacer = -8;
constexpr double kBackOffset = 15;

QString shortened(const QString& title) {
  const double room = ui::Screen::main().size().width() - kTitleSides;
  const QFont font = ui::systemFont(17);
  const auto fits = [&](const QString& text) { return ui::measure(text, font).width() <= room; };
  if (fits(title)) return title;
  QString start = title;
  do {
    start.chop(1);
    if (!start.isEmpty() && start.back().isHighSurrogate()) start.chop(1);
  } while (!start.isEmpty() && !fits(start + QLatin1String("...")));
  return start + QLatin1String("...");
}

bool isCustom(const std::shared_ptr<BarItem>& item) {
  return item->customView() != nullptr;
}

BarItems nearEdge(BarItems items, double more = 0) {
  // A spacer alone would only take the back button's place.
  if (items.empty() || !std::ranges::all_of(items, isCustom)) return items;
  items.insert(items.begin(), BarItem::fixedSpace(kSpacer - more));
  return items;
}

std::shared_ptr<BarItem> firstCustom(const BarItems& items) {
  const auto found = std::ranges::find_if(items, isCustom);
  if (found != items.end()) return *found;
  return items.empty() ? nullptr : items.front();
}

}  // namespace

void ZVNavigationItem::install() {
  NavigationItem::setMaker([] { return std::make_shared<ZVNavigationItem>(); });
}

void ZVNavigationItem::setTitle(const QString& title) {
  completeTitle_ = title;
  NavigationItem::setTitle(title.isNull() ? title : shortened(title));
}

void ZVNavigationItem::setLeftItems(const BarItems& items, bool animated) {
  NavigationItem::setLeftItems(nearEdge(items), animated);
}
void ZVNavigationItem::setRightItems(const BarItems& items, bool animated) {
  NavigationItem::setRightItems(nearEdge(items), animated);
}
std::shared_ptr<BarItem> ZVNavigationItem::leftItem() const {
  return firstCustom(leftItems());
}
std::shared_ptr<BarItem> ZVNavigationItem::rightItem() const {
  return firstCustom(rightItems());
}

void setLeftBarButtonItem(NavigationItem& navigation, const std::shared_ptr<BarItem>& item,
                          double xOffset) {
  navigation.NavigationItem::setLeftItems(nearEdge({item}, xOffset));
}
void setRightBarButtonItem(NavigationItem& navigation, const std::shared_ptr<BarItem>& item,
                           double xOffset) {
  navigation.NavigationItem::setRightItems(nearEdge({item}, xOffset));
}

void setLeftBarButtonItemWithTitle(NavigationItem& navigation, const QString& title,
                                   BarItem::Action action) {
  const auto button = std::make_shared<ui::Button>(ui::Image::named("navbar_ic_back"));
  button->setTitle(title);
  button->setTitleColor(Qt::white);
  button->setTitleColor(colors::lightGrey, ui::ButtonState::highlighted);
  button->setTitleInsets({10, 0, 0, 0});
  button->setImageInsets({20, 0, 0, 0});  // the arrow lies where the bar's own does
  button->sizeToFit();
  button->setFrame(button->frame().adjusted(0, 0, 10, 0));
  const auto item = BarItem::custom(button);
  button->onTap([weak = std::weak_ptr(item), action = std::move(action)](ui::Control&) {
    if (const auto item = weak.lock()) action(*item);
  });
  setLeftBarButtonItem(navigation, item, kBackOffset);
}
