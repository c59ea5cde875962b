#include "app/shared/screens/settings/ZVSettingSectionItem.h"

#include "platform/ui/layout/Pin.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Label.h"

const ui::ViewPtr& ZVSettingSectionItem::sectionHeaderView() {
  if (sectionHeaderView_) return sectionHeaderView_;
  sectionHeaderView_ = std::make_shared<ui::View>();
  sectionHeaderView_->setBackgroundColor(ui::rgb(0xF7F7F7));
  const auto label = std::make_shared<ui::Label>(title_, ui::systemFont(12), QColor(155, 155, 155));
  ui::Pin(sectionHeaderView_->add(label)).left(16).centerY(4);
  return sectionHeaderView_;
}
