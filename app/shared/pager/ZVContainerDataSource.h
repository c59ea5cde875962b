#pragma once

#include "app/common/items/ListItem.h"
#include "platform/ui/lists/IndexPath.h"

class ZVContainerViewController;

/// The items that a preview pages through: cloud files and photos of the phone. The item of an
/// index path is a flat index; its section is 0. Main thread.
class ZVContainerDataSource {
 public:
  virtual ~ZVContainerDataSource() = default;
  virtual int numberOfItemsInContainerViewController(ZVContainerViewController&) = 0;
  /// Empty beyond the last item.
  virtual ListItem previewItemAtIndexPath(ZVContainerViewController&, ui::IndexPath path) = 0;
};

class ZVContainerDelegate {
 public:
  virtual ~ZVContainerDelegate() = default;
  /// Another item has become the current one.
  virtual void scrollFromIndex(ZVContainerViewController&, int /*from*/, int /*to*/,
                               const ListItem& /*object*/) {}
  /// The check button has added the item to the selection, or removed it.
  virtual void containerDidSelectItemAtIndexPath(ZVContainerViewController&, ui::IndexPath) {}
};
