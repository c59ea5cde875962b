#pragma once

#include <QString>

#include "platform/foundation/NotificationCenter.h"
#include "platform/ui/pages/ProgressOverlay.h"
#include "platform/ui/view/Window.h"

/// The short messages over whatever screen is visible. There is one at a time: a new one takes the
/// place of the old one, and an empty one only hides it. Any thread; shown in the order of the
/// calls, after the current work of the main thread.
class ZVMessageTip {
 public:
  static void success(const QString& text);
  static void error(const QString& text);
  static void warnning(const QString& text);
  /// That a list could not be loaded. Never takes the place of another message, since that tells
  /// what became of the user's own action.
  static void listError(const QString& text);
  /// Without a picture.
  static void tip(const QString& text);
  /// Stays until it is hidden or another message comes. The screen below can be used meanwhile,
  /// unless told otherwise.
  static void loading(const QString& text = {}, bool userInteractionEnabled = true);
  static void hide(bool animated);
  /// Quarter turns, for all messages from now on.
  static void rotate(int quarters);
  /// From now on, shows also what services tell the user by notification.
  static void showNotified();

  ZVMessageTip();

 private:
  friend class LoadingTip;

  static void onMain(std::function<void(ZVMessageTip&)> call);

  void showLoading(const QString& text, bool userInteractionEnabled);
  void showHUD(const QString& text, const ui::ViewPtr& picture, bool takesTouches);
  void showForAWhile(const QString& text, const char* imageName);
  void appDidBecomeActive();

  const std::shared_ptr<ui::Window> hudWindow_;
  const std::shared_ptr<ui::ProgressOverlay> hud_;
  /// The message that is shown when it is a LoadingTip's; null for any other.
  std::shared_ptr<const void> owned_;
  platform::Observer observer_{this};
};
