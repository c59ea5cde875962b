#include "service/access/AccessFaults.h"

#include <algorithm>

namespace service {
namespace {

constexpr size_t kMostKept = 2000;
constexpr size_t kMostBodyBytes = 16 << 10;
constexpr size_t kMostCommandBytes = 256;

}  // namespace

void AccessFaults::clear() {
  faults_.clear();
  std::lock_guard lock(mutex_);
  requests_.clear();
}

std::optional<AccessFault> AccessFaults::take(SeenRequest request) {
  std::lock_guard lock(mutex_);
  auto due = faults_.take([&](const AccessFault& fault) {
    return request.command.find(fault.command) != std::string::npos;
  });
  if (requests_.size() >= kMostKept) requests_.erase(requests_.begin(), requests_.begin() + 1000);
  requests_.push_back({request.command.substr(0, kMostCommandBytes), request.user,
                       request.body.substr(0, kMostBodyBytes)});
  return due;
}

size_t AccessFaults::count(const std::string& command) const {
  std::lock_guard lock(mutex_);
  return static_cast<size_t>(std::ranges::count_if(requests_, [&](const SeenRequest& request) {
    return request.command.find(command) != std::string::npos;
  }));
}

std::vector<SeenRequest> AccessFaults::requests() const {
  std::lock_guard lock(mutex_);
  return requests_;
}

}  // namespace service
