#include "service/content/ContentFaults.h"

#include <algorithm>

namespace service {

void ContentFaults::add(ContentFault fault) {
  std::lock_guard lock(mutex_);
  faults_.push_back(std::move(fault));
}

void ContentFaults::clear() {
  std::lock_guard lock(mutex_);
  faults_.clear();
}

std::optional<ContentFault> ContentFaults::take(const base::HttpRequest& request) {
  std::lock_guard lock(mutex_);
  const auto found = std::find_if(faults_.begin(), faults_.end(), [&](const ContentFault& fault) {
    return request.target.find(fault.target) != std::string::npos;
  });
  if (found == faults_.end()) return std::nullopt;
  const ContentFault fault = *found;
  if (--found->times <= 0) faults_.erase(found);
  return fault;
}

}  // namespace service
