#pragma once

#include <atomic>
#include <memory>
#include <string>
#include <vector>

#include "sdk/link/core/Alarm.h"
#include "sdk/link/core/NotificationCenter.h"
#include "sdk/link/session/QelSession.h"

class QelContext;

/// While the application is in the background and nothing else goes on, tries all addresses now and
/// then, so that the next start finds a good one at once. Its sessions carry nothing. On the SDK
/// task, but for the transfer count.
class QelHorseRaceManager final : public Observer,
                                  public QelSessionCallback,
                                  public std::enable_shared_from_this<QelHorseRaceManager> {
 public:
  explicit QelHorseRaceManager(QelContext* context);

  void init();
  void enterBackground();
  /// A race that runs goes on.
  void enterForeground() { idleTimer_.stop(); }
  /// The application moves data. Any thread.
  void incTransferCount() { ++transferCount_; }
  void decTransferCount() { --transferCount_; }

  void notify(const std::string& name, const std::any& payload) override;
  const char* observerName() const override { return "QelHorseRaceManager"; }

 private:
  void notifySessionResult(const QelSessionPtr& session, QelSessionResult result,
                           const std::string& serverIp) override;

  bool shouldRunSession();
  void runWhenIdle();
  bool isIdle() const;
  void start();
  void stop();
  void runNextSession();
  void finish();
  /// Names the present network in the configuration; empty for a Wi-Fi that has no name.
  std::string lastUpdateTimeKey() const;

  QelContext* const context_;
  qel::Alarm idleTimer_;
  std::vector<QelSessionPtr> sessions_;
  int64_t lastSessionNo_ = 0;
  std::atomic<int> transferCount_ = 0;
  bool succeeded_ = false;
  /// By protocol: the best address is the first that answers.
  bool latestUpdated_[2] = {};
};
