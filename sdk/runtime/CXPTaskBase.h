#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "base/Executor.h"
#include "sdk/runtime/CScopeCall.h"

namespace runtime {
class TaskQueue;
}

/// A named thread with a queue of calls: to run as soon as possible, after a delay, or again and
/// again. Calls run one at a time, those without delay in the order pushed. Made by
/// std::make_shared; idle until started. Every operation may be called from any thread.
class CXPTaskBase : public std::enable_shared_from_this<CXPTaskBase> {
 public:
  enum class Mode { once, repeat };

  explicit CXPTaskBase(std::string name);
  /// Ends the task; calls that did not run are dropped.
  virtual ~CXPTaskBase();
  CXPTaskBase(const CXPTaskBase&) = delete;
  CXPTaskBase& operator=(const CXPTaskBase&) = delete;

  /// From now on queued calls run, also those that a stopped task still has. False when it runs
  /// already.
  bool Start();
  /// Ends the running call and waits for that, unless called from it. Calls that did not run stay
  /// for the next start. False when the task does not run.
  bool Stop();
  bool IsStarted() const;
  const std::string& GetName() const;

  /// True inside the task's own calls and socket events.
  bool IsCurrent() const;
  /// The task whose call is running; null on other threads.
  static CScopePtr<CXPTaskBase> GetCurrentTask();

  /// Queue a call and answer its number, for CancelTask; 0 when there is no task. A repeating call
  /// runs first after the delay, then each time the delay has passed since its last run ended,
  /// until it is cancelled or its target is gone.
  static uint32_t PushTask(const CScopePtr<CXPTaskBase>& task, CScopeCall call);
  static uint32_t PushDelayTask(const CScopePtr<CXPTaskBase>& task, CScopeCall call,
                                base::Millis delay, Mode mode = Mode::once);
  /// The call does not start any more. Unknown numbers, and those of calls that ran, do nothing.
  static bool CancelTask(const CScopePtr<CXPTaskBase>& task, uint32_t callId);

  /// Runs the body on the task: at once when there is no task or this is its thread, else queued
  /// and dropped when the target is gone by then.
  static void Run(const CScopePtr<CXPTaskBase>& task, CScopeHolder target,
                  std::function<void()> body);
  /// The same, and returns when the body has ended; false when it was dropped unrun.
  static bool RunAndWait(const CScopePtr<CXPTaskBase>& task, CScopeHolder target,
                         std::function<void()> body);

 protected:
  /// The thread that the task runs on, new for every start.
  virtual base::ExecutorPtr MakeExecutor();

 private:
  const std::shared_ptr<runtime::TaskQueue> queue_;
};
