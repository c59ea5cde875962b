#include "sdk/crash/TolmDeviceUtil.h"

#include <sys/statvfs.h>
#include <sys/utsname.h>
#include <unistd.h>

#include <QDateTime>
#include <fstream>

#include "base/Format.h"
#include "base/Log.h"
#include "base/RandomSource.h"
#include "platform/foundation/DeviceFacts.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/text/Dates.h"

namespace {

double diskBytes(const QString& path, fsblkcnt_t statvfs::*blocks) {
  struct statvfs disk;
  if (::statvfs(qPrintable(path), &disk) != 0) return -1;
  return static_cast<double>(disk.*blocks) * static_cast<double>(disk.f_frsize);
}

QDateTime localTime(int64_t ms) {
  return QDateTime::fromMSecsSinceEpoch(ms, platform::DeviceFacts::current().timeZone);
}

}  // namespace

std::string TolmDeviceUtil::generateUUID() {
  return QString::fromStdString(base::random().uuid()).toUpper().toStdString();
}

std::string TolmDeviceUtil::getCPUArchName() {
  utsname system;
  return ::uname(&system) == 0 ? system.machine : "";
}

std::string TolmDeviceUtil::getProcessName() {
  std::error_code error;
  return std::filesystem::read_symlink("/proc/self/exe", error).filename();
}

std::string TolmDeviceUtil::getParentProcessName() {
  std::string name;
  std::getline(std::ifstream("/proc/" + std::to_string(::getppid()) + "/comm"), name);
  return name;
}

double TolmDeviceUtil::getFreeSpace() {
  return diskBytes("/", &statvfs::f_bfree);
}

double TolmDeviceUtil::getTotalSpace() {
  return diskBytes(platform::rootFolder(), &statvfs::f_blocks);
}

double TolmDeviceUtil::getFreeSDCard() {
  return diskBytes(platform::rootFolder(), &statvfs::f_bfree);
}

double TolmDeviceUtil::getFreeMemory() {
  const auto bytes = platform::freeMemoryBytes();
  return bytes ? static_cast<double>(*bytes) : -1;
}

double TolmDeviceUtil::getCpuUsage() {
  static std::atomic<int64_t> busyBefore = 0;
  static std::atomic<int64_t> allBefore = 0;
  std::string label;
  int64_t user = 0, nice = 0, system = 0, idle = 0;
  if (!(std::ifstream("/proc/stat") >> label >> user >> nice >> system >> idle)) {
    base::logWarning("Tolm", "Failed to fetch vm statistics");
    return -1;
  }
  const int64_t busy = user + system;
  const int64_t all = busy + nice + idle;
  const auto busySince = static_cast<double>(busy - busyBefore.exchange(busy));
  const auto allSince = static_cast<double>(all - allBefore.exchange(all));
  return allSince > 0 ? 100 * busySince / allSince : 0;
}

int64_t TolmDeviceUtil::getTimeOfTodayStart() {
  const QDateTime now = platform::now();
  return now.date().startOfDay(now.timeZone()).toMSecsSinceEpoch();
}

std::string TolmDeviceUtil::getDayTimeStr() {
  return platform::now().toString("yyyy-MM-dd").toStdString();
}

std::string TolmDeviceUtil::getFullTimeFileStrBy(int64_t ms) {
  return localTime(ms).toString("yyyy-MM-dd-HH-mm-ss").toStdString();
}

std::string TolmDeviceUtil::getFullTimeMsStr(int64_t ms) {
  const QDateTime time = localTime(ms);
  const int minutes = time.offsetFromUtc() / 60;
  return time.toString("yyyy-MM-dd HH:mm:ss.zzz").toStdString() +
         base::format(" %+05d", minutes / 60 * 100 + minutes % 60);
}
