#include "platform/events/Relaunch.h"

#include <unistd.h>

#include <vector>

#include "platform/foundation/NotificationCenter.h"

namespace platform {

void requestRelaunch() {
  NotificationCenter::shared()->post(kRelaunchRequested);
}

void replaceProcess(const QStringList& arguments) {
  QByteArrayList texts;
  for (const QString& argument : arguments) texts << argument.toLocal8Bit();
  std::vector<char*> pointers;
  for (QByteArray& text : texts) pointers.push_back(text.data());
  pointers.push_back(nullptr);
  // Not closed here: other threads use them until the very end.
  ::close_range(STDERR_FILENO + 1, ~0U, CLOSE_RANGE_CLOEXEC);
  ::execv(pointers.front(), pointers.data());
}

}  // namespace platform
