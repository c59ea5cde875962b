#pragma once

#include "platform/ui/pages/ViewController.h"

namespace ui {

/// Makes the calls that tell a page of its life cycle. A program installs its own to come between.
/// Main thread.
class PageLifeCycle {
 public:
  /// For all pages of the program.
  static void install(std::shared_ptr<PageLifeCycle> calls);
  static PageLifeCycle& current();
  virtual ~PageLifeCycle() = default;

  virtual void didLoad(ViewController& page) { page.viewDidLoad(); }
  virtual void willAppear(ViewController& page, bool animated) { page.viewWillAppear(animated); }
  virtual void didAppear(ViewController& page, bool animated) { page.viewDidAppear(animated); }
  virtual void willDisappear(ViewController& page, bool animated) {
    page.viewWillDisappear(animated);
  }
  virtual void didDisappear(ViewController& page, bool animated) {
    page.viewDidDisappear(animated);
  }
};

}  // namespace ui
