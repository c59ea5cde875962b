#pragma once

#include <QMarginsF>
#include <QString>
#include <functional>
#include <memory>
#include <vector>

#include "platform/ui/touch/Touch.h"
#include "platform/ui/view/View.h"

namespace ui {

class NavigationController;
class NavigationItem;
class Presentation;
class TabBarController;
class TabBarItem;
class ViewController;
class Window;

/// Observes every page: for the log, the crash trail and load times. Called before the
/// page's own hook, didAppear after it.
class PageWatcher {
 public:
  virtual ~PageWatcher() = default;
  virtual void willLoad(ViewController& /*page*/) {}
  virtual void didLoad(ViewController& /*page*/) {}
  virtual void willAppear(ViewController& /*page*/) {}
  virtual void didAppear(ViewController& /*page*/) {}
  virtual void didDisappear(ViewController& /*page*/) {}
};

enum class PresentationStyle {
  fullScreen,      // the page below disappears
  overFullScreen,  // it stays to be seen
  overPage,        // lies in the presenting page: a later push covers it, a pop shows it again
};

/// A page: makes its view when it is first needed and is told when that comes and goes. Lives as
/// long as a stack, parent, presenter or owner holds it. Main thread.
///
/// When pages change places, the new order is in force before any of them is told, and the
/// leaving page is told before the coming one.
class ViewController : public Object {
 public:
  ViewController();
  ~ViewController() override;

  /// Made at the first call, which also calls viewDidLoad().
  const ViewPtr& view();
  bool isViewLoaded() const { return view_ != nullptr; }

  virtual void viewDidLoad() {}
  virtual void viewWillAppear(bool /*animated*/) {}
  virtual void viewDidAppear(bool /*animated*/) {}
  virtual void viewWillDisappear(bool /*animated*/) {}
  virtual void viewDidDisappear(bool /*animated*/) {}
  virtual void viewWillLayoutSubviews() {}
  virtual void viewDidLayoutSubviews() {}
  virtual void didReceiveMemoryWarning() {}
  /// Touches that nothing in the view took.
  virtual void touchesBegan(const Touch& /*touch*/) {}
  virtual void touchesMoved(const Touch& /*touch*/) {}
  virtual void touchesEnded(const Touch& /*touch*/) {}
  virtual void touchesCancelled(const Touch& /*touch*/) {}

  bool isVisible() const { return presence_ == Presence::shown; }
  /// Inside the appear calls: whether the page comes for the first time, or leaves for good.
  bool isMovingToParent() const { return movingIn_; }
  bool isMovingFromParent() const { return movingOut_; }
  bool isBeingPresented() const { return beingPresented_; }
  bool isBeingDismissed() const { return beingDismissed_; }
  /// An animated push or pop of this page has not ended.
  bool isAnimating() const { return animating_; }
  void setAnimating(bool animating) { animating_ = animating; }

  virtual QString title() const { return title_; }
  virtual void setTitle(const QString& title);

  // Children
  ViewController* parent() const { return parent_; }
  const std::vector<std::shared_ptr<ViewController>>& children() const { return children_; }
  /// Put its view into this page's afterwards.
  void addChild(const std::shared_ptr<ViewController>& child);
  /// Takes its view away too.
  void removeFromParent();
  virtual void willMoveToParent(ViewController* /*parent*/) {}
  virtual void didMoveToParent(ViewController* /*parent*/) {}
  /// A container that returns false calls beginAppearance() and endAppearance() of its children.
  virtual bool forwardsAppearance() const { return true; }
  void beginAppearance(bool appears, bool animated);
  void endAppearance();

  NavigationController* navigationController() const;
  TabBarController* tabBarController() const;
  /// A page inside a tab may return its container's.
  virtual std::shared_ptr<NavigationItem> navigationItem();
  const std::shared_ptr<TabBarItem>& tabBarItem();

  // Presenting
  void present(std::shared_ptr<ViewController> page, bool animated,
               std::function<void()> completion = {});
  /// Dismisses what this page presents, or itself when it presents nothing.
  void dismiss(bool animated, std::function<void()> completion = {});
  /// Dismisses this page alone: what it presents in its turn stays, on the page below.
  void leave(bool animated, std::function<void()> completion = {});
  ViewController* presented() const;
  ViewController* presenting() const { return presenting_; }
  PresentationStyle presentationStyle() const { return presentationStyle_; }
  void setPresentationStyle(PresentationStyle style) { presentationStyle_ = style; }

  // How it lies in its container
  bool hidesBottomBarWhenPushed() const { return hidesBottomBar_; }
  void setHidesBottomBarWhenPushed(bool hides) { hidesBottomBar_ = hides; }
  /// Off: the view starts below an opaque or translucent bar.
  bool reachesUnderBars() const { return underBars_; }
  void setReachesUnderBars(bool reaches) { underBars_ = reaches; }
  /// Whether the first scroll view of the page gets the bars on top of its own inset.
  void setAdjustsScrollInsets(bool adjusts) { adjustsInsets_ = adjusts; }
  /// What bars cover of the view.
  const QMarginsF& barInsets() const { return barInsets_; }
  void setBarInsets(const QMarginsF& insets);
  double topGuideLength() const { return barInsets_.top(); }
  double bottomGuideLength() const { return barInsets_.bottom(); }
  /// The swipe from the edge asks.
  virtual bool mayGoBack() { return true; }
  /// Whether time, network and battery go while the page reaches up to them. Unless it knows
  /// better, it is as the page around it or below it.
  virtual bool hidesStatusBar() const;

  /// For all pages of the program.
  static void setWatcher(std::shared_ptr<PageWatcher> watcher);

 protected:
  /// Another kind of view, or one with its children already.
  virtual ViewPtr makeView();
  /// The pages that appear and disappear together with this one.
  virtual std::vector<std::shared_ptr<ViewController>> appearingChildren() const;
  virtual void barInsetsChanged() {}
  /// Brings the presented page in or out; from below when it says nothing else.
  virtual void animatePresentation(bool in, Finished finished);

 private:
  friend class NavigationController;
  friend class PageTransition;
  friend class Presentation;
  friend class TabBarController;
  friend class View;
  friend class Window;
  enum class Presence { hidden, appearing, shown, disappearing };

  void viewWillMoveToWindow(Window* window);
  void viewDidMoveToWindow();
  void viewWillLayout();
  void viewDidLayout();
  void applyScrollInsets();

  ViewPtr view_;
  QString title_;
  ViewController* parent_ = nullptr;
  std::vector<std::shared_ptr<ViewController>> children_;
  std::shared_ptr<NavigationItem> navigationItem_;
  std::shared_ptr<TabBarItem> tabBarItem_;
  std::shared_ptr<Presentation> presentation_;  // of the page that this one presents
  ViewController* presenting_ = nullptr;
  PresentationStyle presentationStyle_ = PresentationStyle::fullScreen;
  QMarginsF barInsets_;
  QMarginsF appliedInsets_;
  std::weak_ptr<View> insetView_;
  Presence presence_ = Presence::hidden;
  int appearance_ = 0;  // counts changes, so that a late end finds out that it is late
  bool appearsAnimated_ = false;
  bool takenOut_ = false;  // its view is leaving the window without a container's doing
  bool wasIn_ = false;
  bool movingIn_ = false;
  bool movingOut_ = false;
  bool beingPresented_ = false;
  bool beingDismissed_ = false;
  bool animating_ = false;
  bool hidesBottomBar_ = false;
  bool underBars_ = true;
  bool adjustsInsets_ = true;
};

using PagePtr = std::shared_ptr<ViewController>;

}  // namespace ui
