#include "app/shell/FreeMemory.h"

#include <malloc.h>

#include "app/common/NotificationNames.h"
#include "app/services/account/ZVLoginManager.h"
#include "app/shell/launch/ScreenHooks.h"
#include "platform/foundation/queues/Queue.h"

namespace {

constexpr double kRestSeconds = 10;

}  // namespace

/// Threads allocate from pools, and each pool keeps the most that was ever needed at once. With one
/// for each of the dozens of threads, a day of pictures would take hundreds of megabytes.
void FreeMemory::limit() {
  constexpr int kMostPools = 4;
  constexpr int kMostFreeBytes = 16 << 20;  // of each; less would be fetched anew for each picture
  ::mallopt(M_ARENA_MAX, kMostPools);
  ::mallopt(M_TRIM_THRESHOLD, kMostFreeBytes);
  ::mallopt(M_MMAP_THRESHOLD, kMostFreeBytes);
}

/// By themselves, the pools give back only what is free at their end. Each new list of all photos
/// leaves the old one's room in between, a search that of all it has found, and a sign-out that of
/// all lists.
FreeMemory::FreeMemory() {
  for (const QString& name :
       {kCloudAlbumFetchFinishedNotification, kLogoutFinishedNotification, kPageDidDisappear}) {
    observer_.observe(name, [this](const auto&) {
      rest_.once(kRestSeconds, [] { platform::Queue::global().async([] { ::malloc_trim(0); }); });
    });
  }
}
