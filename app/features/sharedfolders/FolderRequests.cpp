#include "app/features/sharedfolders/FolderRequests.h"

#include "base/Process.h"
#include "sdk/cloud/model/ZelvarUser.h"

namespace sharedfolders {

uint64_t ownerUinOf(const ZelvarDir& rootDir) {
  const ZelvarUserPtr owner = rootDir.createUser();
  return owner ? owner->uin() : 0;
}

ZelvarSDK& sdk() {
  return *base::shared<ZelvarSDK>();
}

}  // namespace sharedfolders
