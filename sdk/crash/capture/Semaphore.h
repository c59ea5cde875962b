#pragma once

#include <semaphore.h>

#include <cerrno>
#include <ctime>

namespace tolm {

/// What a signal handler may use to wake a thread and to wait for one: it takes no lock and
/// allocates nothing. Real time, also in a simulation.
class Semaphore {
 public:
  Semaphore() { ::sem_init(&semaphore_, 0, 0); }

  void post() { ::sem_post(&semaphore_); }
  void wait() {
    while (::sem_wait(&semaphore_) != 0 && errno == EINTR) {
    }
  }
  /// False when the time has passed first.
  bool wait(int limitMs) {
    timespec deadline;
    ::clock_gettime(CLOCK_MONOTONIC, &deadline);
    const long nanoseconds = deadline.tv_nsec + limitMs * 1'000'000L;
    deadline = {deadline.tv_sec + nanoseconds / 1'000'000'000, nanoseconds % 1'000'000'000};
    while (::sem_clockwait(&semaphore_, CLOCK_MONOTONIC, &deadline) != 0) {
      if (errno != EINTR) return false;
    }
    return true;
  }

 private:
  sem_t semaphore_;
};

}  // namespace tolm
