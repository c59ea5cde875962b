#pragma once

#include <QColor>
#include <QFont>

#include "platform/ui/pages/NavigationBar.h"
#include "platform/ui/view/Image.h"

namespace ui {

/// The client's colours and bar looks. Bars read it when they are made; later changes reach only
/// those made after.
struct Theme {
  Theme();
  static Theme& shared();

  BarLook navigationBar;
  QColor tint;
  QColor tabTitle;
  QColor selectedTabTitle;
  QFont tabFont;
  Image tabBarBackground;
  QColor separator;
  QColor groupedBackground;
  QColor secondaryText;
  QColor highlightedRow;
  Image backIndicator;
};

}  // namespace ui
