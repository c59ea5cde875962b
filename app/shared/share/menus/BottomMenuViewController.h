#pragma once

#include "platform/foundation/NotificationCenter.h"
#include "platform/ui/pages/ViewController.h"

namespace ui {
class Button;
}

/// A frosted panel that slides up over a dimmed page. Its owner holds it until it is told that the
/// menu has been removed. It also goes when a link opens a page, and at a sign-out. Main thread.
class BottomMenuViewController : public ui::ViewController {
 public:
  /// False when the key window is missing or a special one, such as the lock's.
  bool showInKeyWindow();
  /// As a child, for a page that turns with the device.
  void showInPage(ui::ViewController& page);
  bool isOnScreen();
  /// Called once; the owner forgets the menu there.
  void setRemoved(std::function<void()> removed) { removed_ = std::move(removed); }
  /// At once, together with the page that it presents. Reports no result.
  void dismissSelf();

  void viewDidLoad() override;
  void viewDidAppear(bool animated) override;

 protected:
  /// Fills the panel, which has its width already, and returns its height.
  virtual double buildPanel(ui::View& panel) = 0;
  /// The cancel button or the dimmed area was tapped; the menu is closing.
  virtual void didCancel() {}
  virtual void didFirstAppear() {}

  /// 50 points high.
  std::shared_ptr<ui::Button> addCancelButton(double y, const QColor& titleColor);
  /// From then on the menu takes no more taps.
  void hidePanel(bool animated, std::function<void()> completion = {});
  void close(bool animated);
  bool isPanelHidden() const { return panelHidden_; }
  void removeSelfVeiw();

 private:
  void showIn(ui::View& host);
  void cancelButtonClick();

  ui::ViewPtr panel_;
  std::function<void()> removed_;
  bool hasAppeared_ = false;
  bool panelHidden_ = false;
  platform::Observer observer_{this};
};
