#include "app/features/sharedfolders/Support.h"

#include "base/Process.h"
#include "platform/ui/pages/NavigationController.h"
#include "sdk/cloud/model/ZelvarUser.h"

namespace sharedfolders {

uint64_t ownerUinOf(const ZelvarDir& rootDir) {
  const ZelvarUserPtr owner = rootDir.createUser();
  return owner ? owner->uin() : 0;
}

ZelvarSDK& sdk() {
  return *base::shared<ZelvarSDK>();
}

void push(ui::ViewController& from, const ui::PagePtr& page) {
  ui::NavigationController* const stack = from.navigationController();
  if (stack && stack->topPage() == &from) stack->push(page, !from.isAnimating());
}

}  // namespace sharedfolders
