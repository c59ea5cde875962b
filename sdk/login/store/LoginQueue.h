#pragma once

#include <type_traits>

#include "platform/foundation/queues/Queue.h"

/// The one serial queue of this program on which the login SDK runs: core, sessions, engines and
/// side channels. It outlives every facade.
const platform::Queue& authexRunQueue();

/// Waits for the work's turn on that queue and gives its result.
template <class Work, class Result = std::invoke_result_t<Work>>
Result onLoginQueue(const Work& work) {
  Result result{};
  authexRunQueue().sync([&] { result = work(); });
  return result;
}
