#pragma once

#include "app/common/items/ListItem.h"
#include "app/shared/share/ZVDropDownAction.h"

namespace feed {

/// Reports that an item's menu opens, and leaves out of it what can't be done with a note. Main
/// thread.
ZVDropDownAction::Blocks itemMenu(const ListItem& item, ZVDropDownAction::Blocks blocks);

}  // namespace feed
