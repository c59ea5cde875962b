#pragma once

#include <set>

#include "app/routes/ZVOverlayStageDelegate.h"
#include "app/shell/overlay/SplashCampaign.h"
#include "app/shell/splash/ZVPreloadBlockViewController.h"
#include "platform/ui/pages/ViewController.h"
#include "platform/ui/view/Window.h"

enum class ZVOverlayReason { mainWillAppear = 6, resignActive = 7 };
/// The start-up work that the preload page waits for.
enum class ZVPreloadJob { cloud, hotPatch };

/// Owns the window that covers the whole app, and decides what it shows: the screen lock, and over
/// that the splash or the preload page. On the main thread.
class ZVOverlayManager {
 public:
  static const std::shared_ptr<ZVOverlayManager>& sharedInstance();
  ZVOverlayManager();

  /// True when this call has shown the window.
  bool showOverlayWindowIfNeeded(ZVOverlayReason reason);
  /// For the steps to the background and back. A desktop window takes the PIN while the app is not
  /// active, and no resign-active follows such an unlock.
  void lockIfNeeded();
  /// Fades out, then posts kZVOverlayWindowWillHidden.
  void hideOverlayWindow();
  bool isOverlayWindowShowing() const { return !overlayWindow_->isHidden(); }
  /// Of the topmost page.
  ZVOverlayStage stage() const;

  void preloadFinished(ZVPreloadJob job);

 private:
  /// The splash or the preload page; null when neither is due.
  std::shared_ptr<ZVSplashScreenViewController> makeStartPage();
  void pushStartPage();
  void popOverLayVcs(const ZVSplashScreenViewController& page);
  void showOverlayWindow();
  void finishHiding();
  void giveKeyboardBack();
  ZVOverlayStageDelegate* top() const;

  const std::shared_ptr<ui::Window> overlayWindow_;
  /// The text field that had the keyboard when the window came.
  std::weak_ptr<ui::View> typedInto_;
  /// The lowest first.
  std::vector<ui::PagePtr> overLayVcs_;
  /// The number of the fade that is running, or 0.
  uint64_t fade_ = 0;
  uint64_t lastFade_ = 0;
  std::set<ZVPreloadJob> preloadObjs_{ZVPreloadJob::cloud, ZVPreloadJob::hotPatch};
  std::weak_ptr<ZVPreloadBlockViewController> preloadVc_;
  shell::SplashCampaign campaign_;
  bool splashHasShown_ = false;
};
