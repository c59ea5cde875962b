#include "app/shared/pager/PreviewBarLook.h"

#include "app/shared/views/Colors.h"
#include "platform/ui/view/Fonts.h"

void PreviewBarLook::setNavigationBarTheme(ui::NavigationController* navigation) {
  if (!navigation || currentNav_) return;
  currentNav_ = navigation;
  previousLook_ = navigation->bar().look();
  navigation->bar().setLook({.titleFont = ui::systemFont(17),
                             .titleColor = Qt::black,
                             .background = Qt::white,
                             .backgroundImage = {},
                             .tint = colors::previewBar,
                             .shadow = true,
                             .translucent = previousLook_.translucent});
}

void PreviewBarLook::restorePreviousNavigationBarTheme() {
  const auto navigation = std::exchange(currentNav_, nullptr).lock();
  if (navigation) navigation->bar().setLook(previousLook_);
}
