#pragma once

#include <atomic>
#include <memory>
#include <optional>

#include "platform/events/ApplicationDelegate.h"
#include "platform/events/BackgroundTasks.h"
#include "platform/events/UrlOpener.h"
#include "platform/foundation/DeviceFacts.h"

namespace platform {

/// Posted on main after the delegate has heard of the event.
inline const QString kApplicationDidBecomeActive = QStringLiteral("ApplicationDidBecomeActive");
inline const QString kApplicationWillResignActive = QStringLiteral("ApplicationWillResignActive");
inline const QString kApplicationDidEnterBackground =
    QStringLiteral("ApplicationDidEnterBackground");
inline const QString kApplicationWillEnterForeground =
    QStringLiteral("ApplicationWillEnterForeground");
inline const QString kApplicationWillTerminate = QStringLiteral("ApplicationWillTerminate");
inline const QString kApplicationDidReceiveMemoryWarning =
    QStringLiteral("ApplicationDidReceiveMemoryWarning");
inline const QString kDeviceFactsChanged = QStringLiteral("DeviceFactsChanged");
/// User info "type": 1 when another program takes the sound away, 0 when it comes back.
inline const QString kAudioInterruption = QStringLiteral("AudioInterruption");

/// The running program as the phone sees it, and the one place that makes the phone's events
/// happen: the window, its menu and the tests call it. On the main thread, but for state().
class Application {
 public:
  enum class State { active = 0, inactive = 1, background = 2 };

  static const std::shared_ptr<Application>& shared();

  /// Held weakly.
  void setDelegate(const std::shared_ptr<ApplicationDelegate>& delegate) { delegate_ = delegate; }
  /// Any thread.
  State state() const { return state_; }
  BackgroundTasks& backgroundTasks() { return backgroundTasks_; }
  UrlOpener& urlOpener() { return urlOpener_; }

  /// A start of the program up to its being active.
  void launch(const LaunchOptions& options = {});
  /// Something lies over the program: a call, the switcher.
  void resignActive();
  void becomeActive();
  void enterBackground();
  void enterForeground();
  /// Told once, however often it is called.
  void terminate();
  /// For what must reach the disk or the cloud: the program ends when the last answer has gone, or
  /// soon after.
  /// Any thread.
  std::shared_ptr<void> delayEnd() const { return end_; }
  bool isEndDelayed() const { return end_.use_count() > 1; }

  /// Another program opens a link with us, which arrives before we are active. False when nobody
  /// knows it.
  bool openUrl(const Url& url);
  /// Another program hands us a file. We get a copy of our own, which we may move or delete.
  bool openFile(const QString& path);
  void performShortcut(const QString& type, const QVariantMap& info = {});

  /// The answer comes later: the token of this phone, or an error when there is none.
  void registerForRemoteNotifications();
  void setPushToken(const std::optional<QByteArray>& token) { pushToken_ = token; }
  void receivePush(const QVariantMap& payload);
  void receiveSilentPush(const QVariantMap& payload);
  /// Brings the program to the foreground first, as a tap on the notification does.
  void receiveLocalNotification(const LocalNotification& notification);
  void fetchInBackground();
  /// Whether the phone calls fetchInBackground() by itself. A desk does not.
  bool isBackgroundRefreshAvailable() const { return isBackgroundRefreshAvailable_; }
  void setBackgroundRefreshAvailable(bool available) { isBackgroundRefreshAvailable_ = available; }

  void warnOfMemory();
  void interruptAudio(bool begins);
  void changeDevice(const DeviceFacts& facts);
  /// Takes over the time zone that the system has got since the last look: it tells nobody. Done at
  /// each return to the foreground.
  void checkTimeZone();

 private:
  using Event = void (ApplicationDelegate::*)();
  void tell(Event event, const QString& notification);
  bool comeBack(const Url& url);
  /// Without a delegate, one that knows nothing.
  std::shared_ptr<ApplicationDelegate> delegate() const;

  std::weak_ptr<ApplicationDelegate> delegate_;
  std::atomic<State> state_ = State::inactive;
  bool terminated_ = false;
  const std::shared_ptr<void> end_ = std::make_shared<char>();
  bool isBackgroundRefreshAvailable_ = false;
  std::optional<QByteArray> pushToken_;
  QTimeZone systemZone_ = QTimeZone::systemTimeZone();
  BackgroundTasks backgroundTasks_;
  UrlOpener urlOpener_;
};

}  // namespace platform
