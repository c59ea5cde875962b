#pragma once

#include <QString>

#include "base/Executor.h"

namespace platform {

using base::Block;

/// A dispatch queue: a light handle on an executor. Copies mean the same queue. Any thread.
class Queue {
 public:
  /// A new serial queue.
  explicit Queue(const QString& name);

  /// The queue of all screens: Qt's event loop.
  static Queue main();
  /// Runs blocks side by side and never lacks a thread.
  static Queue global();
  /// The queue whose block is running, global() on a plain thread. Take it along to answer there.
  static Queue current();

  /// Never inline.
  void async(Block block) const { executor_->post(std::move(block)); }
  /// Inline when already on this queue, else waits for the block. Nobody may wait for main().
  void sync(const Block& block) const { base::runAndWait(executor_, block); }
  /// At once when already on this queue, else like async().
  void runHereOrAsync(Block block) const;
  base::Delayed after(double seconds, Block block) const;
  bool cancel(const base::Delayed& delayed) const { return executor_->cancel(delayed); }
  void stop() const { executor_->stop(); }

  bool isCurrent() const { return executor_->isCurrent(); }
  const base::ExecutorPtr& executor() const { return executor_; }
  bool operator==(const Queue&) const = default;

 private:
  explicit Queue(base::ExecutorPtr executor) : executor_(std::move(executor)) {}
  base::ExecutorPtr executor_;
};

inline bool isMainThread() {
  return Queue::main().isCurrent();
}

/// The callable, made fit for an answer from any thread: it runs later, on main.
template <class Call>
auto onMain(Call call) {
  return [call = std::move(call)](auto... results) {
    Queue::main().async([call, results...] { call(results...); });
  };
}

/// A callable for any thread that runs the step later on this queue, unless the owner is gone by
/// then or `stands()` says that the answer comes too late. The owner is held only from then on: a
/// thread that merely answers never becomes its last holder and so never destroys it.
template <class Owner, class Stands, class Step>
auto answerOn(Queue queue, std::weak_ptr<Owner> owner, Stands stands, Step step) {
  return [=](auto... results) {
    queue.async([=] {
      if (const auto self = owner.lock(); self && stands()) step(results...);
    });
  };
}

}  // namespace platform
