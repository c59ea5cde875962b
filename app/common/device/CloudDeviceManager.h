#pragma once

#include <QString>
#include <atomic>
#include <memory>

#include "platform/foundation/NotificationCenter.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/foundation/queues/Timer.h"

/// Posted on main after the status has changed; the keys below hold the codes of before and now.
inline const QString kCloudNetworkStatusChange = QStringLiteral("__kkCloudNetworkStatusChange__");
inline const QString kOldNetworkType = QStringLiteral("__kOldNetworkType__");
inline const QString kNewNetworkType = QStringLiteral("__kNewNetworkType__");

/// What the client says about itself and its phone, read once, and the state of the network, kept
/// fresh for as long as the program runs. Ask for it on the main thread first; then any thread.
class CloudDeviceManager {
 public:
  static const std::shared_ptr<CloudDeviceManager>& sharedManager();
  CloudDeviceManager();
  ~CloudDeviceManager();

  const uint64_t deviceType = 30003;
  /// Tells this phone from all others, for good.
  const QString deviceID;
  const QString platform;
  const QString zelvarVersionString;
  const int64_t zelvarMainVersion;
  const int64_t zelvarSubVersion;
  const int64_t zelvarFixVersion;
  const int64_t zelvarBuildVersion;
  const QString deviceVersionString;
  const int64_t deviceMajorVersion;
  const int64_t deviceMinorVersion;
  const int64_t deviceMicroVersion;
  const QString deviceFullInfo;
  const double screen_scale;

  static QString appVersion();
  static QString appPuvVersion();
  static QString appBuildVersion();
  /// "3.9.1(1234)"
  static QString appDisplayVersion();
  /// "3.9.1.1234"
  static QString appVersionAndBuild();
  static int64_t appCurrentVersion();
  /// Of download requests.
  static QString appUserAgent();

  /// 0 none, 1 cellular, 2 Wi-Fi.
  int64_t netStatus() const { return netStatus_; }
  /// These three keep what the last cellular network showed.
  bool netWork2G() const { return netWork2G_; }
  uint64_t netWorkType() const { return netWorkType_; }
  uint64_t netIspType() const { return netIspType_; }
  /// Never waits on the main thread; elsewhere the new status stands when the call returns.
  void refreshNetworkStatus();
  static void networkStatusChangeFrom(int64_t old, int64_t status);

  uint64_t freeDiskSpace() const;

 private:
  void readNetwork();

  std::atomic<int64_t> netStatus_ = 0;
  std::atomic<bool> netWork2G_ = false;
  std::atomic<uint64_t> netWorkType_ = 0;
  std::atomic<uint64_t> netIspType_ = 0;
  const platform::Queue refreshQueue_{"network status"};
  platform::Timer networkScanTimer_;
  platform::Observer observer_;
};
