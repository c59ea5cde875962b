#pragma once

#include <memory>
#include <vector>

#include "sdk/link/core/Alarm.h"
#include "sdk/link/session/QelConnectionBase.h"
#include "sdk/link/session/SpeedTestRequests.h"

class QelContext;
class QelSpeedTestRequest;

/// Measures addresses that the server names, one after the other, first over TCP, then over HTTP,
/// and reports the results. Apart from that sends small commands at an interval while the
/// application wants it. On the SDK task; the public operations from any thread.
class QelIpSpeedTestManager final : private QelConnectionCallback,
                                    public std::enable_shared_from_this<QelIpSpeedTestManager> {
 public:
  explicit QelIpSpeedTestManager(QelContext* context);

  /// Starts a test when the last one lies long enough ago. The intervals hold for later calls too;
  /// 0 keeps them.
  void getTestIpList(base::Millis interval, base::Millis failInterval);
  void startAutoTest();
  void stopAutoTest();

 private:
  void sendDataSuccess(QelConnectionBase& connection, const QelDataPtr& data) override;
  void sendDataFail(QelConnectionBase& connection, const QelDataPtr& data) override;
  bool dataReceived(QelConnectionBase& connection, const QelDataPtr& data) override;
  void stateChanged(QelConnectionBase& connection, QelConnectionState from, QelConnectionState to,
                    int error) override;
  void packetReceiveTimeout(QelConnectionBase& connection, const QelDataPtr& data) override;

  bool canGetTestIpList() const;
  void onGetTestIPList(std::vector<QelIPSpeedInfo> list);
  void testNext();
  void testWithTcp();
  void testWithHttp();
  void sendProbe();
  /// The route under test has failed: HTTP comes after TCP, the next address after HTTP.
  void failed(const QelConnectionBase& connection, int error);
  void finishCurrent();
  bool isCurrent(const QelConnectionBase& connection) const {
    return &connection == connection_.get() && index_ < list_.size();
  }
  void sendAutoTest();

  QelContext* const context_;
  base::Millis successInterval_ = std::chrono::hours(24);
  base::Millis failInterval_ = std::chrono::hours(1);
  std::vector<QelIPSpeedInfo> list_;
  size_t index_ = 0;
  std::shared_ptr<QelConnectionBase> connection_;
  /// Monotonic milliseconds of the last step.
  int64_t stepMs_ = 0;
  qel::Alarm autoTest_;
};
