#pragma once

#include "platform/ui/controls/Control.h"
#include "platform/ui/lists/TableView.h"
#include "platform/ui/pages/ViewController.h"

namespace ui {

/// Makes the calls by which the views tell the app what happens: a page's life cycle, the items of
/// its lists, a touched control. A program installs its own to come between. Main thread.
class Calls {
 public:
  /// For the whole program.
  static void install(std::shared_ptr<Calls> calls);
  static Calls& current();
  virtual ~Calls() = default;

  virtual void didLoad(ViewController& page) { page.viewDidLoad(); }
  virtual void willAppear(ViewController& page, bool animated) { page.viewWillAppear(animated); }
  virtual void didAppear(ViewController& page, bool animated) { page.viewDidAppear(animated); }
  virtual void willDisappear(ViewController& page, bool animated) {
    page.viewWillDisappear(animated);
  }
  virtual void didDisappear(ViewController& page, bool animated) {
    page.viewDidDisappear(animated);
  }

  virtual CellPtr cellForItem(CollectionDataSource& source, CollectionView& list, IndexPath path) {
    return source.cellForItemAtIndexPath(list, path);
  }
  virtual void didSelectItem(CollectionDelegate& delegate, CollectionView& list, IndexPath path) {
    delegate.didSelectItemAtIndexPath(list, path);
  }
  virtual CellPtr cellForRow(TableDataSource& source, TableView& table, IndexPath path) {
    return source.cellForRowAtIndexPath(table, path);
  }
  virtual void didSelectRow(TableDelegate& delegate, TableView& table, IndexPath path) {
    delegate.didSelectRowAtIndexPath(table, path);
  }

  virtual void send(Control& control, ControlEvent event) { control.send(event); }
};

}  // namespace ui
