#pragma once

#include <atomic>

#include "sdk/patch/engine/ScriptValue.h"

namespace patch {

/// Starts the script context with its native functions and the prelude, and evaluates patch
/// scripts. Started once, on the main thread; evaluates on any thread.
class JTOCEngine {
 public:
  static void startEngine();
  /// Gives the script's completion value. Failures are reported through the hooks, never thrown.
  static ScriptValue evaluateScript(const QString& script);
  /// Routes every ".name(" through the prelude's dispatcher, also inside texts and comments.
  static QString scriptChange(const QString& script);

 private:
  static ScriptValue evaluate(const QString& text);

  bool isStarted_ = false;
  std::atomic<unsigned> sourceCount_ = 0;
};

}  // namespace patch
