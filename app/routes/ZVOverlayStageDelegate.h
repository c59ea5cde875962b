#pragma once

#include <functional>

enum class ZVOverlayStage { none = 0, screenLock = 1, userGuide = 2, splash = 3, preload = 4 };

/// A page of the overlay window, which covers the whole app. On the main thread.
class ZVOverlayStageDelegate {
 public:
  virtual ~ZVOverlayStageDelegate() = default;

  virtual ZVOverlayStage overlayStage() const = 0;
  /// Given to the window's root page, which calls it when it is done; the window then fades out.
  virtual void setCompleteHandler(std::function<void()> handler) = 0;
  /// The page has become the topmost one.
  virtual void overlayWillAppear() {}
};
