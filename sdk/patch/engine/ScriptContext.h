#pragma once

#include <mutex>

#include "sdk/patch/engine/ScriptValue.h"
#include "sdk/patch/runtime/Monitor.h"

struct OpaqueJSContext;

namespace patch {

/// The program's one JavaScript context. Any thread enters it, one at a time, under lock().
class ScriptContext : public std::enable_shared_from_this<ScriptContext> {
 public:
  static ScriptContext& shared();
  ScriptContext();
  ~ScriptContext();

  Monitor& lock() { return jsCallLock_; }
  /// Runs the step under the lock. False, and it does not run, when another thread keeps the lock
  /// for a whole second: that may be waiting for this one, as a sign-out does for the backup.
  bool enter(const std::function<void()>& step);
  /// Of processor time, from where native code enters a script until it returns. A script that
  /// needs more is stopped, with all that it was called by.
  void limitTime(double seconds);
  ScriptValue global();
  /// Gives the completion value; an uncaught error is reported.
  ScriptValue evaluate(const QString& text, const QString& sourceName);
  /// What scripts no longer refer to is released afterwards, on the main thread.
  void collectGarbage();

 private:
  friend class ScriptValue;
  struct Box;
  class Graveyard;

  void forgetStoppedScript();
  /// Reports or rethrows what has ended a script; false when nothing has.
  bool hasFailed(const OpaqueJSValue* exception);

  double maxSeconds_ = 0;
  Monitor jsCallLock_;
  const std::shared_ptr<Graveyard> graveyard_;
  OpaqueJSContext* const context_;
};

}  // namespace patch
