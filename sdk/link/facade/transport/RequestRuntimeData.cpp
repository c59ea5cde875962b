#include "sdk/link/facade/transport/RequestRuntimeData.h"

#include "base/Clock.h"
#include "base/Process.h"

namespace {

constexpr int64_t kLongestIdleMs = 300'000;
constexpr qsizetype kMostEntries = 100;

}  // namespace

const std::shared_ptr<RequestRuntimeData>& RequestRuntimeData::sharedInstance() {
  return base::shared<RequestRuntimeData>();
}

RequestRuntimeData::RequestRuntimeData() : lastAccessMs_(base::clock().monotonicMs()) {}

QString RequestRuntimeData::getRequestKey(int64_t seqno, int32_t tlvIndex) {
  return QStringLiteral("%1_%2").arg(seqno).arg(tlvIndex);
}

void RequestRuntimeData::putRequestData(int64_t seqno, int32_t tlvIndex, const QVariant& info) {
  const std::lock_guard lock(mutex_);
  const int64_t now = base::clock().monotonicMs();
  if (now - lastAccessMs_ >= kLongestIdleMs || requestInfoDict_.size() > kMostEntries) {
    requestInfoDict_.clear();
    lastAccessMs_ = now;
  }
  if (info.isValid()) requestInfoDict_.insert(getRequestKey(seqno, tlvIndex), info);
}

QVariant RequestRuntimeData::getRequestData(int64_t seqno, int32_t tlvIndex) {
  const std::lock_guard lock(mutex_);
  lastAccessMs_ = base::clock().monotonicMs();
  return requestInfoDict_.take(getRequestKey(seqno, tlvIndex));
}
