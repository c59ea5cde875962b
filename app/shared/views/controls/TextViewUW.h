#pragma once

#include "platform/ui/text/TextView.h"

/// The height of its text at its present width, with the insets. Main thread.
/// The app does not use it yet.
inline double textViewHeight(const ui::TextView& view) {
  return view.sizeThatFits({}).height();
}
