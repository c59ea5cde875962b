#pragma once

#include "app/services/account/Retry.h"
#include "app/services/account/ZVServiceManager.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/ui/view/Image.h"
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
  /// Null until it has been announced with the activity.
  const ui::Image& yellowBarPicture() const { return yellowBarPicture_; }
  bool isYellowBarAnnounced() const { return isYellowBarAnnounced_; }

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
  void downloadYellowImage();
  void decodeYellowImage();
  void yellowBarIsReady(const ui::Image& picture);

  ZelvarActivityPtr topActivity_;
  ZelvarYellowBarActivityPtr yellowBarActivity_;
  ui::Image yellowBarPicture_;
  /// Of the current one, since the sign-in.
  bool isYellowBarAnnounced_ = false;
  bool isSignedIn_ = false;
  uint64_t session_ = 0;
  Retry retry_;
  platform::Observer observer_{this};
};
