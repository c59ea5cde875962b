#include "sdk/link/session/QelSessionMonitor.h"

#include "sdk/link/core/QelContext.h"
#include "sdk/link/core/QelDataSource.h"
#include "sdk/link/request/QelRequestManager.h"
#include "sdk/link/session/QelSessionManager.h"
#include "sdk/link/session/SessionReport.h"
#include "sdk/link/wire/QelLog.h"
#include "sdk/runtime/CXPTaskIO.h"

namespace {

constexpr int64_t kOverloadedAndQuietMs = 30'000;
constexpr int64_t kSuspiciouslyQuietMs = 180'000;
constexpr size_t kTooManyRequests = 20;

}  // namespace

QelSessionMonitor::QelSessionMonitor(QelContext* context, QelSessionManager& sessions)
    : context_(context), sessions_(sessions), timer_(context->task) {}

void QelSessionMonitor::start() {
  qelDebug()("monitor start");
  cdnTestOk_ = false;
  notifyActive();
  timer_.repeat(std::chrono::minutes(1), weak_from_this(), [this] { monitorSession(); });
}

void QelSessionMonitor::stop() {
  timer_.stop();
  cdnTestOk_ = false;
}

void QelSessionMonitor::notifyActive() {
  lastActiveMs_ = base::clock().monotonicMs();
}

void QelSessionMonitor::monitorSession() {
  const size_t requests = context_->requestManager->requestCount();
  const int64_t quietMs = base::clock().monotonicMs() - lastActiveMs_;
  if (sessions_.overloaded() && sessions_.activeTCPMode() && requests == 0 &&
      quietMs >= kOverloadedAndQuietMs) {
    qelInfo()("the server is overloaded and nobody needs the session");
    sessions_.clearSession(false);
  }
  const QelDataSource& phone = *context_->dataSource;
  if (phone.isBackground() || phone.getCurrentReachabilityStatus() == 0) return;
  if (quietMs < kSuspiciouslyQuietMs || !sessions_.isAvaliable()) return;
  if (!sessions_.validSession()) {
    repair("QelSessionMgr state = SMS_AVAILABLE, but hasValidSession = NO");
  } else if (requests >= kTooManyRequests) {
    repair("Pending too many request need reset");
  }
}

void QelSessionMonitor::repair(const std::string& reason) {
  qelError()("%s", reason.c_str());
  sessions_.reInitSession();
  reportSessionEvent(*context_, &QelCommandNames::sessionMonitorLogCmd, {.detail = reason});
}

void QelSessionMonitor::startCDNImgTest() {
  cdnTestOk_ = false;
  const int64_t begin = base::clock().monotonicMs();
  cdnTest_ = std::make_shared<qel::CdnImageProbe>(
      context_, base::Millis(20'000), [this, begin](int result) {
        cdnTestOk_ = result == 0;
        reportCdnTest(result, base::clock().monotonicMs() - begin);
      });
  cdnTest_->start();
}

void QelSessionMonitor::reportCdnTest(int result, int64_t tookMs) const {
  const bool background = context_->dataSource->isBackground();
  reportSessionEvent(*context_, background ? "qel.internal.cdntest.bg" : "qel.internal.cdntest",
                     {.ret = result, .tmcost = static_cast<int32_t>(tookMs)});
}
