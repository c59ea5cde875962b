#include "platform/ui/pages/TopPage.h"

#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/TabBarController.h"

namespace ui {

ViewController& innermostPage(ViewController& page) {
  ViewController* inner = nullptr;
  if (const auto* tabs = dynamic_cast<TabBarController*>(&page)) inner = tabs->selectedPage();
  if (const auto* stack = dynamic_cast<NavigationController*>(&page)) inner = stack->topPage();
  return inner ? innermostPage(*inner) : page;
}

ViewController* presentedOver(const ViewController& page) {
  // What an outer container presents lies higher.
  ViewController* const outer = page.parent() ? presentedOver(*page.parent()) : nullptr;
  return outer ? outer : page.presented();
}

}  // namespace ui
