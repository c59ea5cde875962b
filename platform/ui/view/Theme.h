#pragma once

#include <QColor>
#include <QFont>

#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Image.h"

namespace ui {

/// The whole look of a navigation bar as one value: save it, change it, put it back.
struct BarLook {
  QFont titleFont;
  QColor titleColor;
  QColor background;  // under the picture, also behind the status bar
  Image backgroundImage;
  QColor tint;
  bool shadow = false;  // the hairline below
  bool translucent = true;

  bool operator==(const BarLook&) const = default;
};

/// The colours of all controls, lists and pages, and the look that an app gives its bars. Bars read
/// it when they are made; later changes reach only those made after.
struct Theme {
  static inline const QColor tint = rgb(0x367BE7);  // bars, buttons, links, switches
  static inline const QColor destructive = rgb(0xFF3B30);
  static inline const QColor positive = rgb(0x4CD964);  // a call, a battery that charges
  static inline const QColor text = rgb(0x22272F);
  static inline const QColor secondaryText = rgb(0x5B6472);  // the second line of a row
  static inline const QColor hintText = rgb(0x8A919C);  // titles of groups, signs without a colour
  static inline const QColor placeholder = rgb(0xB4BAC4);
  static inline const QColor outline = rgb(0xC4C9D2);  // edges of fields, arrows, dots
  static inline const QColor separator = rgb(0xD9DCE2);
  static inline const QColor pressed = rgb(0xE6E9EE);            // also what is off or still empty
  static inline const QColor groupedBackground = rgb(0xF2F4F7);  // behind forms and groups
  static inline const QColor barBackground = rgb(0xFAFBFC);      // tool bars, tab bars, alerts

  Theme();
  static Theme& shared();

  BarLook navigationBar;
  QColor toolBarTint = tint;
  QColor tabTitle = hintText;
  QColor selectedTabTitle = tint;
  QFont tabFont;
  Image tabBarBackground;
  Image backIndicator;
};

}  // namespace ui
