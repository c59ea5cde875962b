#pragma once

#include <atomic>
#include <memory>
#include <mutex>

class CXPTaskIO;
class ConfigHandler;
class ConfigManager;
class IPStrategyManager;
class NotificationCenter;
class QelBaseLineTester;
class QelDNSManager;
class QelDataSource;
class QelHeartbeats;
class QelHorseRaceManager;
class QelHttpModeMonitor;
class QelIpSpeedTestManager;
class QelKeyLog;
class QelLogUploads;
class QelLogin;
class QelPushManager;
class QelReports;
class QelRequestManager;
class QelRequestMonitor;
class QelSegmentSizes;
class QelSessionMonitor;
class QelSessions;
class QelTaskManager;
class QelWifiAuthManager;

/// Who belongs to one running link, in the order in which they end.
///
/// Where a manager stands above those that call it, the field has the type of what they may ask
/// (QelSessions, QelLogin, ...); the manager derives from it.
struct QelManagers {
  std::shared_ptr<QelRequestManager> requestManager;
  std::shared_ptr<QelSessions> sessionManager;
  std::shared_ptr<ConfigHandler> configHandler;
  std::shared_ptr<IPStrategyManager> ipStrategyManager;
  std::shared_ptr<IPStrategyManager> bgIpStrategyManager;
  std::shared_ptr<QelHeartbeats> heartbeatManager;
  std::shared_ptr<NotificationCenter> notificationCenter;
  std::shared_ptr<QelReports> statisticsReportManager;
  std::shared_ptr<QelReports> h5StatisticsReportManager;
  std::shared_ptr<QelLogUploads> logReportManager;
  std::shared_ptr<QelPushManager> pushManager;
  std::shared_ptr<QelIpSpeedTestManager> ipSpeedTestManager;
  std::shared_ptr<QelSegmentSizes> mmsManager;
  std::shared_ptr<QelHorseRaceManager> horseRaceManager;
  std::shared_ptr<QelDNSManager> dnsManager;
  std::shared_ptr<QelWifiAuthManager> wifiAuthManager;
  std::shared_ptr<QelBaseLineTester> baseLineTester;
  std::shared_ptr<QelSessionMonitor> sessionMonitor;
  std::shared_ptr<QelRequestMonitor> requestMonitor;
  std::shared_ptr<QelHttpModeMonitor> httpModeMonitor;
  std::shared_ptr<ConfigManager> configManager;
  std::shared_ptr<QelDataSource> dataSource;
  std::shared_ptr<QelTaskManager> taskManager;
  std::shared_ptr<QelKeyLog> keyLogCollector;
  /// The SDK task "main".
  std::shared_ptr<CXPTaskIO> task;
};

/// The root of one running link: whoever belongs to it finds the others here. Managers hold a plain
/// pointer to it and never outlive it. All of them work on `task`.
class QelContext : public QelManagers {
 public:
  QelContext();
  ~QelContext();
  QelContext(const QelContext&) = delete;
  QelContext& operator=(const QelContext&) = delete;

  /// The login may be replaced at any time: take it once, use the copy. Any thread.
  std::shared_ptr<QelLogin> login() const;
  void setLogin(std::shared_ptr<QelLogin> login);

  /// Stops the task and all workers, then releases the managers. Not from the SDK task. The
  /// destructor does it too.
  void tearDown();

  /// True while a global HTTP proxy is set.
  std::atomic<bool> useHttpProxy = false;

 private:
  mutable std::mutex lock_;
  std::shared_ptr<QelLogin> loginManager_;
};
