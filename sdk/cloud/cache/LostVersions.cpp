#include "sdk/cloud/cache/LostVersions.h"

#include "sdk/cloud/cache/xpCloudFileDBService.h"
#include "sdk/cloud/cache/xpCloudShareDBService.h"

namespace cloud {

void LostVersions::markAll(uint64_t number) {
  if (!number_.compare_exchange_strong(number, number + 1)) return;
  const Login login = currentLogin();
  fileCache().markVersions(login);
  base::shared<xpCloudShareDBService>()->markVersions(login);
}

std::string LostVersions::withoutMarks(std::string version) {
  while (isMarked(version)) version.erase(0, std::string_view(kMark).size());
  return version;
}

}  // namespace cloud
