#include "app/features/sharedfolders/ZVShareDocRenameViewController.h"

#include "app/common/text/ZelvarErrorMessage.h"
#include "app/features/sharedfolders/FolderRequests.h"
#include "app/shared/actions/ActionSupport.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/ui/pages/NavigationController.h"

using namespace sharedfolders;

namespace {

constexpr double kRenameHeaderHeight = 30;
constexpr double kCloseSeconds = 1.2;

}  // namespace

void ZVShareDocRenameViewController::viewDidLoad() {
  textField->setText(currentDir_->name());
  textField->setPlaceholder("请输入名称");
  NameFormViewController::viewDidLoad();
  navigationItem()->setLeftItem(
      ui::BarItem::text("取消", weakly([this](ui::BarItem&) { close(); })));
  tableView().setHeaderView(
      std::make_shared<ui::View>(QRectF(0, 0, view()->width(), kRenameHeaderHeight)));
}

void ZVShareDocRenameViewController::confirm() {
  view()->endEditing();
  if (textField->text().trimmed().isEmpty()) return ZVMessageTip::error("请输入名称");
  ZVMessageTip::loading("");
  const ZelvarDirPtr renamed = copyOf(*currentDir_);
  renamed->setName(textField->text());
  const auto answered = [dir = currentDir_, renamed,
                         leave = weakly([this] { close(); })](const platform::Error& error) {
    if (error) return actions::showFailure(error, "重命名失败!");
    ZVMessageTip::success("修改成功");
    dir->setName(renamed->name());
    platform::Queue::main().after(kCloseSeconds, [leave] { leave(); });
  };
  sdk().renameShareDirDir(currentDir_, renamed, ownerUinOf(*rootDir_), rootDir_->dirkey(),
                          platform::onMain(answered));
}

void ZVShareDocRenameViewController::close() {
  ui::NavigationController* const stack = navigationController();
  if (stack && stack->topPage() == this) stack->pop(true);
}
