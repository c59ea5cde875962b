#pragma once

#include "platform/ui/lists/ScrollView.h"
#include "platform/ui/pages/Keys.h"
#include "platform/ui/pages/ViewController.h"

namespace ui {

class PageController;

class PageSource {
 public:
  virtual ~PageSource() = default;
  /// Null at the ends.
  virtual PagePtr pageBefore(PageController&, ViewController& page) = 0;
  virtual PagePtr pageAfter(PageController&, ViewController& page) = 0;
  /// The first page or the last; null where no key leads there.
  virtual PagePtr pageAtEnd(PageController&, bool /*first*/) { return nullptr; }
  virtual void didTurn(PageController&, ViewController& /*previous*/) {}
};

/// Pages that are turned by dragging, across or upright. Neighbours are asked for when a drag
/// begins and are told of their appearance as in any other container.
class PageController : public ViewController, public ScrollDelegate, public Paged {
 public:
  explicit PageController(bool upright = false, double gap = 0);

  void setSource(Weak<PageSource> source) { source_ = source; }
  ViewController* page() const { return current_.get(); }
  void setPage(PagePtr page);
  /// As the user's turn, at once; false when the source has no such page.
  bool turnToEnd(bool first) override;

  void viewDidLoad() override;
  void viewDidLayoutSubviews() override;
  void viewWillAppear(bool animated) override;
  void viewDidAppear(bool animated) override;
  void viewWillDisappear(bool animated) override;
  void viewDidDisappear(bool animated) override;
  bool forwardsAppearance() const override { return false; }

  void didScroll(ScrollView&) override;
  void willBeginDragging(ScrollView&) override;
  void didEndDragging(ScrollView&, bool decelerates) override;
  void didEndDecelerating(ScrollView&) override { settle(); }
  void didEndScrollAnimation(ScrollView&) override { settle(); }

 private:
  double length() const;
  double position() const;
  void arrange();
  void put(const PagePtr& page, int place);
  void drop(PagePtr& page);
  void settle();

  Weak<PageSource> source_;
  std::shared_ptr<ScrollView> scroll_;
  PagePtr before_;
  PagePtr current_;
  PagePtr after_;
  PagePtr coming_;  // the neighbour that can be seen
  bool upright_;
  double gap_;
  bool arranging_ = false;
};

}  // namespace ui
