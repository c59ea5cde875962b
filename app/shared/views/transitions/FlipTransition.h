#pragma once

#include "platform/ui/view/View.h"

enum class FlipSide { left, right };

/// Makes the change at once and shows it as the view turning over like a card. Touches are held
/// back meanwhile. Main thread.
void flipView(ui::View& view, FlipSide from, double seconds, const std::function<void()>& change);
