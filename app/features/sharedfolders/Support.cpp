#include "app/features/sharedfolders/Support.h"

#include "base/Process.h"
#include "platform/ui/pages/Alert.h"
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

void confirm(ui::ViewController& page, const QString& title, const QString& message,
             const QString& button, std::function<void()> confirmed) {
  const auto sheet = ui::Alert::make(title, message, ui::AlertStyle::sheet);
  sheet->addButton(button, ui::AlertButton::destructive, std::move(confirmed));
  sheet->addCancel("取消");
  sheet->show(&page);
}

}  // namespace sharedfolders
