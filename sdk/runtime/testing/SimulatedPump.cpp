#include "sdk/runtime/testing/SimulatedPump.h"

namespace runtime {

void SimulatedPump::start() {
  pump_.lock()->SetOnChange([self = shared_from_this()] { self->wake(); });
  wake();
}

void SimulatedPump::wake() {
  const auto executor = executor_.lock();
  if (posted_ || !executor) return;
  posted_ = true;
  executor->post([self = shared_from_this()] { self->round(); });
}

void SimulatedPump::round() {
  posted_ = false;
  const auto pump = pump_.lock();
  if (!pump) return;
  collectReady(*pump);
  pump->Dispatch(events_);
  collectReady(*pump);
  if (!events_.empty()) return wake();
  wakeAtDeadline(*pump);
}

void SimulatedPump::collectReady(const xpfe& pump) {
  pump.CollectWanted(events_);
  for (xpfe::Event& event : events_) {
    event.events = ready_(event.descriptor) & (event.events | XPEvent::kError);
  }
  std::erase_if(events_, [](const xpfe::Event& event) { return event.events == 0; });
}

void SimulatedPump::wakeAtDeadline(const xpfe& pump) {
  const auto executor = executor_.lock();
  if (!executor) return;
  executor->cancel(deadline_);
  deadline_ = {};
  const auto dueUs = pump.NextDeadlineUs();
  if (!dueUs) return;
  const int64_t leftUs = std::max<int64_t>(*dueUs - base::clock().monotonicUs(), 0);
  deadline_ = executor->postAfter(base::Millis((leftUs + 999) / 1000),
                                  [self = shared_from_this()] { self->round(); });
}

}  // namespace runtime
