#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "sdk/link/core/Alarm.h"
#include "sdk/link/session/CdnImageProbe.h"

class QelContext;
class QelSessionManager;

/// Looks every minute whether the link is stuck, and frees an overloaded server from a connection
/// that nobody needs. Also tells whether the content network can be reached. On the SDK task.
class QelSessionMonitor : public std::enable_shared_from_this<QelSessionMonitor> {
 public:
  QelSessionMonitor(QelContext* context, QelSessionManager& sessions);

  void start();
  void stop();
  /// Something has come from the server.
  void notifyActive();

  void startCDNImgTest();
  void stopCDNImgTest() { cdnTest_ = nullptr; }
  bool cdnTestOk() const { return cdnTestOk_; }

 private:
  void monitorSession();
  void repair(const std::string& reason);
  void reportCdnTest(int result, int64_t tookMs) const;

  QelContext* const context_;
  QelSessionManager& sessions_;
  qel::Alarm timer_;
  /// Monotonic milliseconds.
  int64_t lastActiveMs_ = 0;
  bool cdnTestOk_ = false;
  std::shared_ptr<qel::CdnImageProbe> cdnTest_;
};
