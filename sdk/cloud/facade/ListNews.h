#pragma once

#include <mutex>

#include "sdk/cloud/net/CloudLists.h"

/// Posts kListsChangedNotification: one for all changes that come before the main thread gets to
/// it. Any thread.
class ListNews {
 public:
  void add(const CloudLists& lists);

 private:
  void post();

  std::mutex mutex_;
  CloudLists pending_;
};
