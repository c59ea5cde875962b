#include "app/shared/pager/PreviewViewers.h"

PreviewPagePtr PreviewViewers::viewControllerWithItem(const ListItem& item) {
  const auto ability = std::ranges::find_if(
      abilityList_, [&](const PreviewAbility& each) { return each.canPreviewItem(item); });
  if (ability == abilityList_.end()) return nullptr;
  auto unused = unused_.extract(ability->type);
  return unused ? std::move(unused.mapped()) : ability->make();
}

void PreviewViewers::recycle(PreviewPagePtr page) {
  const ZVPreviewBaseViewController& viewer = *page;
  unused_[typeid(viewer)] = std::move(page);
}
