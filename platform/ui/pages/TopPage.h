#pragma once

#include "platform/ui/pages/ViewController.h"

/// Finds the page that the user is looking at. Main thread.
namespace ui {

/// Down through selected tabs and the tops of stacks.
ViewController& innermostPage(ViewController& page);
/// What the page or one of its containers presents; null when there is nothing.
ViewController* presentedOver(const ViewController& page);

}  // namespace ui
