#include "sdk/link/session/QelConnectionBase.h"

#include <algorithm>

#include "sdk/link/core/QelContext.h"
#include "sdk/link/core/QelSegmentSizes.h"

const char* ToString(QelConnectionState state) {
  switch (state) {
    case QelConnectionState::DisConnected:
      return "DisConnected";
    case QelConnectionState::Connecting:
      return "Connecting";
    case QelConnectionState::Connected:
      return "Connected";
  }
  return "";
}

QelConnectionBase::QelConnectionBase(QelProtocol protocol, QelContext* context)
    : context_(context), protocol_(protocol) {}

void QelConnectionBase::setState(QelConnectionState state, int error) {
  if (state == state_) return;
  const QelConnectionState from = std::exchange(state_, state);
  if (const auto callback = owner()) callback->stateChanged(*this, from, state, error);
}

void QelConnectionBase::insertToWriteQueueByPriority(QelPacketPtr packet) {
  const auto later = std::ranges::find_if(
      writeQueue_, [&](const QelPacketPtr& each) { return each->priority > packet->priority; });
  writeQueue_.insert(later, std::move(packet));
}

QelPacketPtr QelConnectionBase::takeFromQueue(Queue& queue, int64_t seqNo) {
  const auto found = std::ranges::find(queue, seqNo, [](const auto& each) { return each->seqNo; });
  if (found == queue.end()) return nullptr;
  QelPacketPtr packet = std::move(*found);
  queue.erase(found);
  return packet;
}

int QelConnectionBase::segmentSize() const {
  const auto& sizes = context_->mmsManager;
  return sizes && sizes->isEnvReady() ? sizes->getMMS() : 0;
}
