#include "app/features/sharedfolders/ZVCreateDirectoryViewController.h"

#include "app/features/sharedfolders/FolderRequests.h"
#include "app/features/sharedfolders/ZVInviteFriendsViewController.h"
#include "app/services/account/ZVUserManager.h"
#include "app/shared/actions/ActionSupport.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/ui/pages/Steps.h"
#include "sdk/cloud/model/ZelvarUser.h"

using namespace sharedfolders;

ZVCreateDirectoryViewController::ZVCreateDirectoryViewController(const QString& folderDefaultName)
    : NameFormViewController("新建共享目录", "下一步") {
  const ZelvarUserPtr user = ZVUserManager::sharedInstance()->user();
  const QString proposal = (user ? user->name() : QString()) + "新建的共享目录";
  textField->setText(folderDefaultName.isEmpty() ? proposal : folderDefaultName);
}

void ZVCreateDirectoryViewController::viewDidLoad() {
  NameFormViewController::viewDidLoad();
  setBanner("share_creat", "编辑目录名称");
}

void ZVCreateDirectoryViewController::confirm() {
  view()->endEditing();
  if (textField->text().trimmed().isEmpty()) return ZVMessageTip::error("请输入目录名称");
  // The second half of a double tap may come when the folder is there already.
  if (!ui::isOnTop(*this) || std::exchange(isCreating_, true)) return;
  ZVMessageTip::loading("创建中");
  constexpr int64_t kSharedFolderType = 1;
  // Holds the page: the user hears of the outcome also after leaving it.
  const auto answered = [self = ui::strong(this)](const ZelvarDirPtr& dir,
                                                  const platform::Error& error) {
    self->didCreate(dir, error);
  };
  sdk().createShareAlbum(textField->text(), {}, kSharedFolderType, platform::onMain(answered),
                         requestName_);
}

void ZVCreateDirectoryViewController::didCreate(const ZelvarDirPtr& dir,
                                                const platform::Error& error) {
  isCreating_ = false;
  if (error) return actions::showFailure(error, "共享目录创建失败");
  requestName_ = ZelvarSDK::newRequestName();
  ZVMessageTip::hide(true);
  ui::push<ZVInviteFriendsViewController>(*this, dir);
}
