#include "base/RealWorld.h"

#include <openssl/rand.h>
#include <time.h>

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <mutex>

#include "base/SerialThread.h"
#include "base/ThreadPool.h"

namespace base {
namespace {

int64_t microseconds(clockid_t id) {
  timespec now{};
  clock_gettime(id, &now);
  return int64_t{now.tv_sec} * 1'000'000 + now.tv_nsec / 1000;
}

class MachineClock final : public Clock {
 public:
  int64_t wallMs() const override { return microseconds(CLOCK_REALTIME) / 1000; }
  int64_t monotonicUs() const override { return microseconds(CLOCK_MONOTONIC); }
};

class SecureRandom final : public RandomSource {
 public:
  bool fill(void* bytes, size_t size) override {
    return RAND_bytes(static_cast<unsigned char*>(bytes), static_cast<int>(size)) == 1;
  }
};

struct Waiters {
  std::mutex mutex;
  std::condition_variable changed;
  uint64_t wakes = 0;  // guarded by the mutex
  std::atomic<int> count{0};
};

Waiters& waiters() {
  static Waiters& all = *std::make_unique<Waiters>().release();  // threads outlive static objects
  return all;
}

}  // namespace

const Clock& RealWorld::clock() const {
  static const MachineClock& machine = *std::make_unique<MachineClock>().release();
  return machine;
}

RandomSource& RealWorld::random() {
  static SecureRandom& secure = *std::make_unique<SecureRandom>().release();
  return secure;
}

ExecutorPtr RealWorld::makeSerial(std::string name) {
  return std::make_shared<SerialThread>(std::move(name));
}

ExecutorPtr RealWorld::makeConcurrent(std::string name) {
  return std::make_shared<ThreadPool>(std::move(name));
}

bool RealWorld::wait(const std::function<bool()>& condition, std::optional<Millis> limit) {
  // A condition that nobody announces is still seen after this time.
  constexpr auto longestNap = Millis(20);
  using Steady = std::chrono::steady_clock;
  const auto end = limit ? Steady::now() + *limit : Steady::time_point::max();

  Waiters& all = waiters();
  ++all.count;
  const auto wakes = [&] {
    std::lock_guard lock(all.mutex);
    return all.wakes;
  };
  // Our lock is never held during a look: the condition may take one that a waker holds.
  uint64_t seen = wakes();
  bool held = condition();
  while (!held && Steady::now() < end) {
    {
      std::unique_lock lock(all.mutex);
      const auto nap = std::min(Steady::now() + longestNap, end);
      all.changed.wait_until(lock, nap, [&] { return all.wakes != seen; });
      seen = all.wakes;
    }
    held = condition();
  }
  --all.count;
  return held;
}

void RealWorld::wakeWaiters() {
  Waiters& all = waiters();
  if (all.count.load() == 0) return;
  {
    std::lock_guard lock(all.mutex);
    ++all.wakes;
  }
  all.changed.notify_all();
}

}  // namespace base
