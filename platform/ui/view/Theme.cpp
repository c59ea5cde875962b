#include "platform/ui/view/Theme.h"

#include "base/Process.h"
#include "platform/ui/view/Fonts.h"

namespace ui {

Theme::Theme() : tabFont(systemFont(10)) {
  navigationBar.titleFont = mediumFont(17);
  navigationBar.titleColor = Qt::white;
  navigationBar.background = tint;
  navigationBar.tint = Qt::white;
}

Theme& Theme::shared() {
  return *base::shared<Theme>();
}

}  // namespace ui
