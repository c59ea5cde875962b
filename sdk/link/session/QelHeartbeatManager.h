#pragma once

#include <memory>
#include <string>

#include "sdk/link/core/Alarm.h"
#include "sdk/link/core/QelHeartbeats.h"

class QelContext;
class QelRequest;

/// Sends a heartbeat at an interval and whenever the server should learn something; its answers
/// bring settings and pushes. On the SDK task; setRunMode() and fireHeartbeat() from any thread.
class QelHeartbeatManager final : public QelHeartbeats,
                                  public std::enable_shared_from_this<QelHeartbeatManager> {
 public:
  explicit QelHeartbeatManager(QelContext* context);

  void start(QelHeartBeatScene scene) override;
  void stop() override;
  void fireHeartbeat(QelHeartBeatScene scene) override;
  void setRunMode(QELCLOUD_PROTOCAL::QEL_RUNMODE mode) override;
  void handleHeartbeatResponse(const NEWZMF_PROTOCAL::ZmfDownstream& response,
                               bool fromCurrentSession) override;

 private:
  void startInterval();
  void performHeartbeat(QelHeartBeatScene scene);
  void repeatOnCurrentSession();
  void applyConfiguration(const std::string& extra);
  void report(int result) const;

  QelContext* const context_;
  qel::Alarm interval_;
  qel::Alarm responseTimeout_;
  QELCLOUD_PROTOCAL::QEL_RUNMODE runMode_ = QELCLOUD_PROTOCAL::QEL_RUNMODE::Foreground;
  /// No heartbeat has gone out since the start.
  bool isAppFirstLaunch_ = true;
  QelHeartBeatScene lastScene_ = QelHeartBeatScene::FirstLaunch;
  int64_t sentMs_ = 0;
  std::weak_ptr<QelRequest> lastRequest_;
};
