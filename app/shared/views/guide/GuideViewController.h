#pragma once

#include "app/shared/views/guide/GuideGradientView.h"
#include "platform/ui/pages/ViewController.h"

class GuideViewController;

class GuideViewControllerDelegate {
 public:
  virtual ~GuideViewControllerDelegate() = default;
  /// The user has tapped. The guide stays until its host dismisses it.
  virtual void guideViewControllerDidCancel(GuideViewController&) {}
};

/// A veil over the whole screen with a clear circle around a button, an arrow and one line of text.
/// Main thread.
/// The app does not use it yet.
class GuideViewController : public ui::ViewController, public GuideGradientViewDelegate {
 public:
  // Set before the view loads.
  QPointF buttonCenter;
  ui::Weak<GuideViewControllerDelegate> delegate;

  void viewDidLoad() override;

 protected:
  /// On which side of the button the arrow lies.
  enum class Side { left, right };
  GuideViewController(QString text, Side side);

 private:
  void guideGradientViewDidClicked(GuideGradientView&) override;

  const QString text_;
  const Side side_;
};

class GuideTypeViewController final : public GuideViewController {
 public:
  GuideTypeViewController() : GuideViewController("在这里查看最近文件", Side::right) {}
};

class GuideDirectoryViewController final : public GuideViewController {
 public:
  GuideDirectoryViewController() : GuideViewController("选择文件进行管理", Side::left) {}
};
