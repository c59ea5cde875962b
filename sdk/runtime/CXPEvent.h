#pragma once

#include <atomic>
#include <optional>

#include "base/Wait.h"

/// Wakes threads that wait for it. An automatic event lets one waiter pass for each signal, a
/// manual one lets everybody pass once it is signalled. Any thread. The app does not use it yet.
class CXPEvent {
 public:
  enum class Reset { automatic, manual };

  explicit CXPEvent(Reset reset = Reset::automatic, bool signalled = false)
      : reset_(reset), signalled_(signalled) {}

  void Signal();
  /// False when the time ran out.
  bool Wait(std::optional<base::Millis> limit = std::nullopt);

 private:
  bool Pass();

  const Reset reset_;
  std::atomic<bool> signalled_;
};
