#include "sdk/transfer/upload/xpAsyncTaskPool.h"

#include "base/Process.h"

const std::shared_ptr<xpAsyncTaskPool>& xpAsyncTaskPool::getInstance() {
  return base::shared<xpAsyncTaskPool>();
}
