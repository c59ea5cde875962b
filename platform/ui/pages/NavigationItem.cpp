#include "platform/ui/pages/NavigationItem.h"

#include "base/Process.h"

namespace ui {

namespace {

struct ItemMaker {
  std::function<std::shared_ptr<NavigationItem>()> make = [] {
    return std::make_shared<NavigationItem>();
  };
};

}  // namespace

std::shared_ptr<NavigationItem> NavigationItem::make() {
  return base::shared<ItemMaker>()->make();
}
void NavigationItem::setMaker(std::function<std::shared_ptr<NavigationItem>()> maker) {
  base::shared<ItemMaker>()->make = std::move(maker);
}

}  // namespace ui
