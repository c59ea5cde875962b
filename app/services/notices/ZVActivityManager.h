#pragma once

#include "app/services/account/ZVServiceManager.h"
#include "platform/foundation/NotificationCenter.h"
#include "sdk/cloud/model/ModelTypes.h"

// All of these are posted on main.
inline const QString kTopActivityDidRefreshNotification =
    QStringLiteral("__kTopActivityDidRefreshNotification__");
/// The notice bar's activity and its picture are ready.
inline const QString kYellowBarActivityDidRefreshNotification =
    QStringLiteral("__kYellowBarActivityDidRefreshNotification__");
/// The user's flag in the defaults, and the notification that it was stored.
inline const QString kUserDefaultsActivityRedDotKey = QStringLiteral("__ActivityRedDot");

/// Keeps the server's current activities for the signed-in user: the one behind the settings'
/// entry, the one of the notice bar, and the red dot. Main thread.
class ZVActivityManager final : public ZVServiceProtocol,
                                public std::enable_shared_from_this<ZVActivityManager> {
 public:
  static const std::shared_ptr<ZVActivityManager>& sharedManager();
  ZVActivityManager();

  void willLogin() override;
  void willLogout() override;
  /// Does nothing while nobody is signed in.
  void refreshActivitys();

  const ZelvarActivityPtr& topActivity() const { return topActivity_; }
  const ZelvarYellowBarActivityPtr& yellowBarActivity() const { return yellowBarActivity_; }
  /// Null until the picture has been downloaded.
  QString yellowBarLocalPath() const;

  // The user has seen it.
  void viewedTopActivity();
  void viewedYellowBarActivity();
  void actRedDothadRead();

 private:
  /// A callable for any thread that runs the step on main, unless the user has signed out by then.
  template <class Step>
  auto ofThisSession(Step step);

  void loadActRedDot();
  void activitiesFetched(const ZelvarActivityPtr& top, const ZelvarYellowBarActivityPtr& bar);
  void saveTopActivity();
  void saveYellowBarActivity();
  void announceYellowBarActivity();

  ZelvarActivityPtr topActivity_;
  ZelvarYellowBarActivityPtr yellowBarActivity_;
  bool isSignedIn_ = false;
  uint64_t session_ = 0;
  platform::Observer observer_{this};
};
