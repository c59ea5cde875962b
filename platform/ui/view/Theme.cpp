#include "platform/ui/view/Theme.h"

#include "base/Process.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Pictures.h"

namespace ui {

Theme::Theme()
    : tint(rgb(0x367BE7)),
      tabTitle(rgb(0x8A919C)),
      selectedTabTitle(rgb(0x367BE7)),
      tabFont(systemFont(10)),
      separator(rgb(0xD9DCE2)),
      groupedBackground(rgb(0xF2F4F7)),
      secondaryText(rgb(0x8A919C)),
      highlightedRow(rgb(0xE6E9EE)) {
  navigationBar.titleFont = mediumFont(17);
  navigationBar.titleColor = Qt::white;
  navigationBar.background = rgb(0x367BE7);
  navigationBar.tint = Qt::white;
}

Theme& Theme::shared() {
  return *base::shared<Theme>();
}

}  // namespace ui
