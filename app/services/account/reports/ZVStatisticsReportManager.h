#pragma once

#include <QVariantList>
#include <mutex>

#include "app/services/account/ZVServiceManager.h"
#include "app/services/account/reports/zv3Statistics.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/foundation/queues/QueueTimer.h"
#include "sdk/cloud/model/ModelTypes.h"

/// The app's own usage statistics: a row for each counted tap, and each day one for the login and
/// some for the settings. While a user is signed in they go out once a minute; those that wait at
/// a logout are dropped. Any thread.
class ZVStatisticsReportManager final
    : public ZVServiceProtocol,
      public std::enable_shared_from_this<ZVStatisticsReportManager> {
 public:
  static const std::shared_ptr<ZVStatisticsReportManager>& sharedInstance();
  ZVStatisticsReportManager();

  void willLogin() override;
  void willLogout() override;

  /// The app calls reportTouch() below.
  void reportTouchLevel1(int64_t code);
  void reportIndependentTouchEvent(int64_t code) { reportTouchLevel1(code); }
  void reportSettingStat(int64_t action, int64_t subAction, int64_t thirdAction);
  void reportStatAction(int64_t action, int64_t subAction, int64_t thirdAction);
  /// Numbers and texts fill the row's extension fields in their order.
  void reportLoginWithExtInfo(const QVariantList& extensions = {});
  void reportStatisticsItem(ZelvarModelPtr row);

 private:
  void checkForReportLogin();
  void reportSettings();
  void timeToSendReport();
  void sendReport(const ZelvarModelList& batch, uint64_t session);

  std::mutex mutex_;
  ZelvarModelList waittingQueue_;
  /// Changes with each logout.
  uint64_t session_ = 0;
  platform::QueueTimer reportTimer_;
  platform::Observer observer_{this};
};

/// Counts a tap or another event. The codes are those of zv3Statistics.
inline void reportTouch(int64_t code) {
  ZVStatisticsReportManager::sharedInstance()->reportTouchLevel1(code);
}
