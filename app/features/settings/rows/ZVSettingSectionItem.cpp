#include "app/features/settings/rows/ZVSettingSectionItem.h"

#include "app/shared/views/Colors.h"
#include "platform/ui/layout/Pin.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Label.h"

const ui::ViewPtr& ZVSettingSectionItem::sectionHeaderView() {
  if (sectionHeaderView_) return sectionHeaderView_;
  sectionHeaderView_ = std::make_shared<ui::View>();
  sectionHeaderView_->setBackgroundColor(colors::settingsPage);
  const auto label = std::make_shared<ui::Label>(title_, ui::systemFont(12), colors::detail);
  ui::Pin(sectionHeaderView_->add(label)).left(16).centerY(4);
  return sectionHeaderView_;
}
