#include "app/services/tasks/FileState.h"

#include <sys/stat.h>

#include "base/Format.h"

std::string fileState(const QString& path) {
  struct stat facts {};
  if (::stat(path.toUtf8().constData(), &facts) != 0) return {};
  return base::format("%llu %lld %lld.%09lld", static_cast<unsigned long long>(facts.st_ino),
                      static_cast<long long>(facts.st_size),
                      static_cast<long long>(facts.st_ctim.tv_sec),
                      static_cast<long long>(facts.st_ctim.tv_nsec));
}
