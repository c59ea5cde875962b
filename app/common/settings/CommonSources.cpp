#include "app/common/settings/CommonSources.h"

#include <atomic>

#include "base/Process.h"

namespace {

struct CurrentUser {
  std::atomic<int64_t> uin = 0;
};

}  // namespace

int64_t CommonSources::currentUin() {
  return base::shared<CurrentUser>()->uin;
}

void CommonSources::setCurrentUin(int64_t uin) {
  base::shared<CurrentUser>()->uin = uin;
}
