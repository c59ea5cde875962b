#include "sdk/cloud/facade/ListNews.h"

#include <utility>

#include "base/Executor.h"
#include "base/Process.h"
#include "platform/foundation/NotificationCenter.h"
#include "sdk/cloud/facade/ZelvarSDK.h"

void ListNews::add(const CloudLists& lists) {
  std::unique_lock lock(mutex_);
  const bool isFirst = pending_.empty();
  pending_.add(lists);
  lock.unlock();
  if (isFirst) base::postToMain([] { base::shared<ListNews>()->post(); });
}

void ListNews::post() {
  std::unique_lock lock(mutex_);
  const auto lists = std::make_shared<CloudLists>(std::exchange(pending_, {}));
  lock.unlock();
  platform::NotificationCenter::shared()->post(kListsChangedNotification, lists);
}
