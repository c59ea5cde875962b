#pragma once

#include <QByteArray>
#include <QVariantMap>
#include <functional>

#include "platform/foundation/Error.h"
#include "platform/foundation/text/Url.h"

namespace platform {

struct LocalNotification;

/// What the program was started with. At most one of them is given.
struct LaunchOptions {
  Url url;
  QVariantMap remoteNotification;
  QString shortcut;
};

/// Tells the phone what time in the background was good for.
enum class FetchResult { newData = 0, noData = 1, failed = 2 };
using FetchDone = std::function<void(FetchResult)>;

/// Hears first of everything that happens to the program as a whole, on the main thread. Each event
/// of the program's state is announced as a notification right after.
class ApplicationDelegate {
 public:
  virtual ~ApplicationDelegate() = default;

  virtual void didFinishLaunchingWithOptions(const LaunchOptions&) {}
  virtual void applicationDidBecomeActive() {}
  virtual void applicationWillResignActive() {}
  virtual void applicationDidEnterBackground() {}
  virtual void applicationWillEnterForeground() {}
  virtual void applicationWillTerminate() {}

  /// False when nobody knows the link.
  virtual bool openURL(const Url&, const QVariantMap& /*options*/) { return false; }
  virtual void performActionForShortcutItem(const QString& /*type*/, const QVariantMap& /*info*/,
                                            const std::function<void(bool)>& done) {
    done(false);
  }

  virtual void didRegisterForRemoteNotificationsWithDeviceToken(const QByteArray&) {}
  virtual void didFailToRegisterForRemoteNotificationsWithError(const Error&) {}
  virtual void didReceiveRemoteNotification(const QVariantMap& /*payload*/) {}
  /// A silent one, which the user does not see.
  virtual void didReceiveRemoteNotification(const QVariantMap& /*payload*/, const FetchDone& done) {
    done(FetchResult::noData);
  }
  /// Its time has come while the program is active, or the person has opened it.
  virtual void didReceiveLocalNotification(const LocalNotification&) {}
  virtual void performFetchWithCompletionHandler(const FetchDone& done) {
    done(FetchResult::noData);
  }
};

}  // namespace platform
