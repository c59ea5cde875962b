#include "sdk/login/store/LoginQueue.h"

#include "base/Process.h"

namespace {

struct RunQueue {
  const platform::Queue queue{"com.marvane.authex_run_queue"};
};

}  // namespace

const platform::Queue& authexRunQueue() {
  return base::shared<RunQueue>()->queue;
}
