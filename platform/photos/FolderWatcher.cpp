#include "platform/photos/FolderWatcher.h"

#include <fcntl.h>
#include <sys/inotify.h>
#include <unistd.h>

#include <QSocketNotifier>

#include "base/Log.h"

namespace platform::photos {

FolderWatcher::FolderWatcher(std::function<void()> changed)
    : descriptor_(::inotify_init1(IN_NONBLOCK | IN_CLOEXEC)),
      mounts_(::open("/proc/self/mountinfo", O_RDONLY | O_CLOEXEC)) {
  if (mounts_ >= 0) {
    // A disk that is mounted over a watched folder is no event of that folder.
    mountNotifier_ = std::make_unique<QSocketNotifier>(mounts_, QSocketNotifier::Exception);
    QObject::connect(mountNotifier_.get(), &QSocketNotifier::activated, changed);
  }
  if (descriptor_ < 0) return;
  notifier_ = std::make_unique<QSocketNotifier>(descriptor_, QSocketNotifier::Read);
  QObject::connect(notifier_.get(), &QSocketNotifier::activated,
                   [this, changed = std::move(changed)] {
                     char events[4096];
                     while (::read(descriptor_, events, sizeof events) > 0) {
                     }
                     changed();
                   });
}

FolderWatcher::~FolderWatcher() {
  notifier_.reset();
  mountNotifier_.reset();
  if (descriptor_ >= 0) ::close(descriptor_);
  if (mounts_ >= 0) ::close(mounts_);
}

bool FolderWatcher::watch(const std::vector<std::filesystem::path>& folders) {
  constexpr uint32_t kEvents = IN_CREATE | IN_CLOSE_WRITE | IN_ATTRIB | IN_MOVE | IN_DELETE;
  const int before = lastWatch_;
  for (const auto& folder : folders) {
    // The kernel numbers new watches upwards.
    const int number = ::inotify_add_watch(descriptor_, folder.c_str(), kEvents);
    if (number < 0) base::logWarning("photos", "cannot watch " + folder.string());
    lastWatch_ = std::max(lastWatch_, number);
  }
  return lastWatch_ != before;
}

}  // namespace platform::photos
