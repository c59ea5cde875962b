#pragma once

#include <sys/resource.h>

#include <csignal>

namespace base::testing {

/// Lowers a limit of the whole process while it lives: RLIMIT_NOFILE to run out of descriptors,
/// RLIMIT_FSIZE to make writes fail as on a full disk.
class ResourceLimit {
 public:
  ResourceLimit(int resource, rlim_t limit) : resource_(resource) {
    std::signal(SIGXFSZ, SIG_IGN);
    getrlimit(resource_, &before_);
    const rlimit lowered{limit, before_.rlim_max};
    setrlimit(resource_, &lowered);
  }
  ~ResourceLimit() { setrlimit(resource_, &before_); }
  ResourceLimit(const ResourceLimit&) = delete;
  ResourceLimit& operator=(const ResourceLimit&) = delete;

 private:
  const int resource_;
  rlimit before_{};
};

}  // namespace base::testing
