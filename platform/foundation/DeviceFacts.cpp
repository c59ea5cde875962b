#include "platform/foundation/DeviceFacts.h"

#include <unistd.h>

#include <QSysInfo>
#include <QUuid>
#include <fstream>
#include <mutex>

#include "base/Files.h"
#include "base/Log.h"
#include "base/Process.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/records/Settable.h"

namespace platform {
namespace {

uint64_t pageSize() {
  return static_cast<uint64_t>(::sysconf(_SC_PAGESIZE));
}

class Identifier {
 public:
  QString get() {
    std::lock_guard lock(mutex_);
    if (identifier_.isNull()) identifier_ = loadOrMake();
    return identifier_;
  }

 private:
  static QString loadOrMake() {
    const QString path = rootFolder() + "/device-id";
    const auto stored = files::read(path, 64);
    if (stored && !QUuid::fromString(*stored).isNull()) return *stored;
    const QString made = QString::fromStdString(base::random().uuid());
    if (!files::replace(path, made.toLatin1(), base::Durable::machine)) {
      base::logError("DeviceFacts", "the device identifier cannot be kept");
    }
    return made;
  }

  std::mutex mutex_;
  QString identifier_;
};

}  // namespace

DeviceFacts::DeviceFacts()
    : name(QSysInfo::machineHostName()),
      model(QSysInfo::currentCpuArchitecture()),
      memoryBytes(static_cast<uint64_t>(::sysconf(_SC_PHYS_PAGES)) * pageSize()),
      timeZone(QTimeZone::systemTimeZone()) {}

DeviceFacts DeviceFacts::current() {
  return base::shared<Settable<DeviceFacts>>()->get();
}

void DeviceFacts::set(const DeviceFacts& facts) {
  base::shared<Settable<DeviceFacts>>()->set(facts);
}

std::optional<uint64_t> freeMemoryBytes() {
  const long pages = ::sysconf(_SC_AVPHYS_PAGES);
  return pages < 0 ? std::nullopt : std::optional(static_cast<uint64_t>(pages) * pageSize());
}

std::optional<uint64_t> usedMemoryBytes() {
  std::ifstream file("/proc/self/statm");
  uint64_t total = 0;
  uint64_t resident = 0;
  return file >> total >> resident ? std::optional(resident * pageSize()) : std::nullopt;
}

QString deviceIdentifier() {
  return base::shared<Identifier>()->get();
}

}  // namespace platform
