#pragma once

#include <QHash>
#include <map>

#include "app/services/account/ZVServiceManager.h"
#include "app/shell/LinkHost.h"
#include "platform/ui/pages/ViewController.h"

namespace shell {

enum class Tab { recent = 0, files = 1, photos = 2, me = 3 };

using PageMaker = std::function<ui::PagePtr()>;
using Step = std::function<void()>;

/// A reason for the red dot of the Me tab, which stays while any holds. Asked again after each such
/// notification.
struct RedDot {
  QString notification;
  std::function<bool()> isOn;
};

/// What the app is put together of: the tables in which each feature has its lines. They are filled
/// in Features.cpp, the one file that includes the features. On the main thread.
struct Features {
  Features();

  /// The root of the login scene, a navigation controller.
  PageMaker loginScene;
  /// The first page of each tab; the tab bar puts it into a navigation controller.
  std::map<Tab, PageMaker> tabs;
  std::vector<RedDot> redDots;
  /// The page that asks for the PIN, a ZVOverlayStageDelegate.
  PageMaker screenLock;

  /// Run once at start, in order, before the link starts: routes, viewers, observers.
  std::vector<Step> startSteps;
  /// The per-user services in the order of a sign-in. Asked once, after the link has started.
  std::function<ZVServiceManager::Services()> services;
  /// Work that keeps the app alive in the background.
  std::vector<std::function<bool()>> runningWork;

  /// The screens that links open, by host.
  QHash<QString, LinkHost> linkHosts;
  /// Remote notifications by "msgtype", and online pushes by "message_type".
  std::map<int64_t, Step> remoteMessages;
  std::map<int64_t, Step> onlineMessages;
};

/// Those of this process.
Features& features();

}  // namespace shell
