#pragma once

#include "platform/ui/text/TextView.h"

/// The height of its text at its present width, with the insets. Main thread. Nothing in the app
/// uses it today.
inline double textViewHeight(const ui::TextView& view) {
  return view.sizeThatFits({}).height();
}
