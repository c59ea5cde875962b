#pragma once

#include "platform/ui/text/TextView.h"

/// The height of its text at its present width, with the insets. Main thread.
inline double textViewHeight(const ui::TextView& view) {
  return view.sizeThatFits({}).height();
}
