#include "service/content/ContentFaults.h"

namespace service {

void ContentFaults::add(ContentFault fault) {
  std::lock_guard lock(mutex_);
  faults_.add(std::move(fault));
}

void ContentFaults::clear() {
  std::lock_guard lock(mutex_);
  faults_.clear();
}

std::optional<ContentFault> ContentFaults::take(const base::HttpRequest& request) {
  std::lock_guard lock(mutex_);
  return faults_.take([&](const ContentFault& fault) {
    return request.target.find(fault.target) != std::string::npos;
  });
}

}  // namespace service
