#pragma once

#include <functional>
#include <memory>

#include "platform/ui/pages/ViewController.h"

namespace ui {

/// One page shown over another, from the call to present it until it has left.
class Presentation : public std::enable_shared_from_this<Presentation> {
 public:
  Presentation(ViewController& presenter, PagePtr page);

  void show(bool animated, std::function<void()> completion);
  void leave(bool animated, std::function<void()> completion);
  /// What a leaving page and its children present lies in the window: the user still sees it, and
  /// has to be able to close it. So another page presents it from now on.
  static void handOver(ViewController& leaving, ViewController& heir);
  /// Another page presents it from now on.
  void moveTo(ViewController& presenter);
  ViewController& page() const { return *page_; }
  bool isOverPage() const;
  bool isLeaving() const { return leaving_; }

 private:
  void slide(bool animated, bool in, std::function<void()> then);

  Weak<ViewController> presenter_;
  PagePtr page_;
  PagePtr below_;  // the page that disappeared for it
  std::weak_ptr<View> host_;
  bool leaving_ = false;
  bool belowGone_ = false;
};

}  // namespace ui
