#pragma once

#include "platform/ui/pages/BarItem.h"

/// The entries of the client's tool bars and navigation bars. Selecting one selects its button, or
/// changes its title. Main thread.

using BarItemPtr = std::shared_ptr<ui::BarItem>;
using BarAction = ui::BarItem::Action;

BarItemPtr shareBarButtonItemWithTaget(BarAction action);
BarItemPtr downloadBarButtonItemWithTaget(BarAction action);
/// Saves to the user's own cloud.
BarItemPtr shareToZelvarBarButtonItemWithTaget(BarAction action);
BarItemPtr renameBarButtonItemWithTaget(BarAction action);
BarItemPtr deleteBarButtonItemWithTaget(BarAction action);
BarItemPtr moreBarButtonItemWithTaget(BarAction action);
/// Selected: it is a favourite.
BarItemPtr favoriteBarButtonItemWithTaget(BarAction action);
BarItemPtr uploadBarButtonItemWithTaget(BarAction action);
/// Selected: "取消" ends the editing.
BarItemPtr editBarButtonItemWithTaget(BarAction action);
/// Selected: "取消全选".
BarItemPtr checkedAllBarButtonItemWithTaget(BarAction action);
BarItemPtr chooseBarButtonItemWithTarget(BarAction action);
inline BarItemPtr flexibleSpaceBarButtonItem() {
  return ui::BarItem::flexibleSpace();
}
inline BarItemPtr fixedSpaceBarButtonItem() {
  return ui::BarItem::fixedSpace();
}
