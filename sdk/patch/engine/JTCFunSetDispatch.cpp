// The queues and groups of scripts.

#include "base/Process.h"
#include "base/Wait.h"
#include "platform/foundation/queues/Queue.h"
#include "sdk/patch/engine/JTCFunSet.h"
#include "sdk/patch/engine/Reports.h"
#include "sdk/patch/engine/ScriptContext.h"
#include "sdk/patch/runtime/ClassBuilder.h"

namespace patch {
namespace {

using platform::Queue;
using Step = std::function<void()>;

/// Times are nanoseconds of the monotonic clock, apart from these.
constexpr uint64_t kNow = 0;
constexpr uint64_t kForever = UINT64_MAX;
constexpr auto kConcurrent = "concurrent";

uint64_t dispatchTime(uint64_t base, int64_t offset) {
  if (base == kForever) return kForever;
  const double start = base == kNow ? 1e3 * static_cast<double>(base::clock().monotonicUs())
                                    : static_cast<double>(base);
  const double time = start + static_cast<double>(offset);
  return time >= 0x1p61 ? kForever : integerBits(std::max(time, 1.0));
}

double secondsUntil(uint64_t time) {
  return std::max(0.0, static_cast<double>(time) / 1e9 -
                           static_cast<double>(base::clock().monotonicUs()) / 1e6);
}

/// A script's block on another thread needs the lock that the waiting script holds.
void refuseDeadlock(const QString& function) {
  if (!ScriptContext::shared().lock().isHeldHere()) return;
  throw Exception{"Deadlock", function + " would wait for ever; use sectionCFun_" + function};
}

class DispatchQueue {
 public:
  explicit DispatchQueue(Queue queue) : queue_(std::move(queue)) {}

  Queue queue() const {
    const std::lock_guard lock(mutex_);
    return queue_;
  }
  /// Later blocks run there. A global target changes nothing: it would only set a priority.
  void setTarget(const DispatchQueue& other) {
    const Queue target = other.queue();
    const std::lock_guard lock(mutex_);
    if (target != Queue::global()) queue_ = target;
  }
  void async(const Step& block) const {
    if (block) queue().async(block);
  }
  void sync(const Step& block) const {
    const Queue target = queue();
    if (!block) return;
    if (target.isCurrent() || target == Queue::global()) return block();
    if (target == Queue::main()) throw Exception{"Deadlock", "nobody may wait for the main queue"};
    refuseDeadlock("dispatch_sync");
    target.sync(block);
  }

 private:
  mutable std::mutex mutex_;
  Queue queue_;
};

class DispatchGroup : public std::enable_shared_from_this<DispatchGroup> {
 public:
  void async(const DispatchQueue& queue, const Step& block) {
    if (!block) return;
    ++pending_;
    queue.async([self = shared_from_this(), block] {
      block();
      if (--self->pending_ == 0) self->notifyIfEmpty();
    });
  }
  void notify(const DispatchQueue& queue, const Step& block) {
    if (!block) return;
    std::unique_lock lock(mutex_);
    waiting_.emplace_back(queue.queue(), block);
    lock.unlock();
    notifyIfEmpty();
  }
  void wait(uint64_t time) const {
    std::optional<base::Millis> limit;
    if (time != kForever) limit.emplace(std::llround(secondsUntil(time) * 1000));
    if (!limit && pending_ > 0) refuseDeadlock("dispatch_group_wait");
    base::wait([this] { return pending_ == 0; }, limit);
  }

 private:
  void notifyIfEmpty() {
    std::unique_lock lock(mutex_);
    if (pending_ > 0) return;
    const auto waiting = std::exchange(waiting_, {});
    lock.unlock();
    for (const auto& [queue, block] : waiting) queue.async(block);
    base::wakeWaiters();
  }

  std::atomic<int> pending_ = 0;
  std::mutex mutex_;
  std::vector<std::pair<Queue, Step>> waiting_;
};

std::shared_ptr<DispatchQueue> createQueue(const QString& label, const QString& attribute) {
  return std::make_shared<DispatchQueue>(attribute == kConcurrent ? Queue::global() : Queue(label));
}

void dispatchAfter(uint64_t time, const DispatchQueue& queue, const Step& block) {
  if (!block || time == kForever) return;
  // A queue that ends drops its delayed blocks, and the script may let go of it meanwhile.
  Queue::global().after(secondsUntil(time),
                        [target = queue.queue(), block] { target.async(block); });
}

void dispatchApply(uint64_t count, const DispatchQueue& queue,
                   const std::function<void(uint64_t)>& block) {
  for (uint64_t index = 0; block && index < count; ++index) {
    const auto failure = catching([&] { queue.sync([&] { block(index); }); });
    if (failure) throw *failure;
  }
}

}  // namespace

void JTCFunSet::addDispatch() {
  using Q = DispatchQueue&;
  using G = DispatchGroup&;
  ClassBuilder<DispatchQueue>("DispatchQueue");
  ClassBuilder<DispatchGroup>("DispatchGroup");
  ClassBuilder<JTCFunSet>("JTCFunSet")
      .classMethod("getDISPATCH_QUEUE_SERIAL", [] { return QString(); })
      .classMethod("getDISPATCH_QUEUE_CONCURRENT", [] { return QString(kConcurrent); })
      .classMethod("getDISPATCH_QUEUE_PRIORITY_HIGH", [] { return 2; })
      .classMethod("getDISPATCH_QUEUE_PRIORITY_DEFAULT", [] { return 0; })
      .classMethod("getDISPATCH_QUEUE_PRIORITY_LOW", [] { return -2; })
      .classMethod("getDISPATCH_QUEUE_PRIORITY_BACKGROUND", [] { return -32768; })
      .classMethod("getDISPATCH_TIME_NOW", [] { return kNow; })
      .classMethod("getDISPATCH_TIME_FOREVER", [] { return kForever; })
      .classMethod("dispatch_queue_create::", &createQueue)
      .classMethod("dispatch_get_main_queue",
                   [] { return std::make_shared<DispatchQueue>(Queue::main()); })
      .classMethod(
          "dispatch_get_global_queue::",
          [](int64_t, uint64_t) { return std::make_shared<DispatchQueue>(Queue::global()); })
      .classMethod("dispatch_set_target_queue::",
                   [](Q queue, Q target) { queue.setTarget(target); })
      .classMethod("dispatch_time::", &dispatchTime)
      .classMethod("dispatch_after:::", &dispatchAfter)
      .classMethod("dispatch_async::", [](Q queue, const Step& block) { queue.async(block); })
      .classMethod("dispatch_sync::", [](Q queue, const Step& block) { queue.sync(block); })
      .classMethod("dispatch_apply:::", &dispatchApply)
      .classMethod("dispatch_group_create", [] { return std::make_shared<DispatchGroup>(); })
      .classMethod("dispatch_group_async:::",
                   [](G group, Q queue, const Step& block) { group.async(queue, block); })
      .classMethod("dispatch_group_notify:::",
                   [](G group, Q queue, const Step& block) { group.notify(queue, block); })
      .classMethod("dispatch_group_wait::", [](G group, uint64_t time) { group.wait(time); });
}

}  // namespace patch
