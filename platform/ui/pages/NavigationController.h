#pragma once

#include "platform/ui/pages/NavigationBar.h"
#include "platform/ui/pages/Transition.h"
#include "platform/ui/pages/ViewController.h"
#include "platform/ui/touch/Gesture.h"

namespace ui {

class PageTransition;
class PanGesture;

enum class NavigationOperation { none, push, pop };

class NavigationDelegate {
 public:
  virtual ~NavigationDelegate() = default;
  virtual void didShowPage(NavigationController&, ViewController& /*page*/, bool /*animated*/) {}
  /// Null for the standard movement.
  virtual std::shared_ptr<Animator> animatorFor(NavigationController&, NavigationOperation,
                                                ViewController& /*from*/, ViewController& /*to*/) {
    return nullptr;
  }
  virtual std::shared_ptr<PercentDriven> interactionFor(NavigationController&, Animator&) {
    return nullptr;
  }
};

/// A stack of pages under one bar. An animated push or pop while the top page is still moving is
/// dropped with a log line; unanimated ones pass.
class NavigationController : public ViewController, public GestureDelegate {
 public:
  explicit NavigationController(PagePtr root = nullptr,
                                std::shared_ptr<NavigationBar> bar = nullptr);
  ~NavigationController() override;

  void push(PagePtr page, bool animated);
  /// The page that left, null when nothing was popped.
  PagePtr pop(bool animated);
  std::vector<PagePtr> popTo(const ViewController* page, bool animated);
  std::vector<PagePtr> popToRoot(bool animated);
  const std::vector<PagePtr>& pages() const { return pages_; }
  void setPages(std::vector<PagePtr> pages, bool animated);
  ViewController* topPage() const { return pages_.empty() ? nullptr : pages_.back().get(); }
  /// Also what the top page presents.
  ViewController* visiblePage() const;

  NavigationBar& bar() { return *bar_; }
  bool isBarHidden() const { return barHidden_; }
  void setBarHidden(bool hidden, bool animated);

  void setDelegate(Weak<NavigationDelegate> delegate) { delegate_ = delegate; }
  NavigationDelegate* delegate() const { return delegate_.get(); }

  void viewDidLoad() override;
  void viewDidLayoutSubviews() override;

 protected:
  std::vector<PagePtr> appearingChildren() const override;
  void barInsetsChanged() override;
  ViewPtr makeView() override;

 private:
  friend class PageTransition;
  friend class TabBarController;

  bool guard(const char* what, bool animated);
  void change(std::vector<PagePtr> pages, NavigationOperation operation, bool animated);
  void settle(const PagePtr& from, const PagePtr& to, const std::vector<PagePtr>& leaving,
              bool animated);
  bool hidesBottomBar(const ViewController* page) const;
  void place(ViewController& page);
  void placeBars();
  void moveBars(bool animated);
  void showItem(ViewController& page, bool animated, bool forward);
  void dragBack();
  bool gestureShouldBegin(Gesture& gesture) override;

  std::vector<PagePtr> pages_;
  std::shared_ptr<NavigationBar> bar_;
  ViewPtr content_;
  Weak<NavigationDelegate> delegate_;
  std::shared_ptr<PanGesture> backGesture_;  // the drag from the left edge
  std::shared_ptr<PercentDriven> backDrag_;
  std::shared_ptr<PageTransition> transition_;
  bool barHidden_ = false;
};

}  // namespace ui
