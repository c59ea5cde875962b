#include "sdk/crash/TolmLog.h"

#include "base/Log.h"

namespace tolm {

constexpr std::string_view kModule = "Tolm";

void logError(const std::string& text, Place place) {
  if (tolm_LogLevel >= 1) base::logError(kModule, "TOLM <ERROR>: " + text, place);
}

void logWarning(const std::string& text, Place place) {
  if (tolm_LogLevel >= 3) base::logWarning(kModule, "TOLM <WARN>: " + text, place);
}

void logInfo(const std::string& text, Place place) {
  if (tolm_LogLevel >= 4) base::logInfo(kModule, "TOLM <INFO>: " + text, place);
}

void logWorking(const std::string& text, Place place) {
  base::logInfo(kModule, "<Working>: " + text, place);
}

}  // namespace tolm
