#include "sdk/cloud/model/ZelvarActivity.h"

#include "platform/foundation/text/Dates.h"

bool ZelvarActivity::isOutdate() const {
  const int64_t now = platform::now().toMSecsSinceEpoch();
  return now < startTime() || now > endTime();
}

bool ZelvarActivity::isEqual(const platform::Model& other) const {
  const auto* const activity = dynamic_cast<const ZelvarActivity*>(&other);
  return activity && activity->actId() == actId();
}

size_t ZelvarActivity::hash() const {
  return static_cast<size_t>(actId());
}
