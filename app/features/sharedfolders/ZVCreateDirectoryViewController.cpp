#include "app/features/sharedfolders/ZVCreateDirectoryViewController.h"

#include "app/common/NotificationNames.h"
#include "app/common/ZVNotification.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/features/sharedfolders/Support.h"
#include "app/features/sharedfolders/ZVInviteFriendsViewController.h"
#include "app/services/account/ZVUserManager.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/foundation/queues/Queue.h"
#include "sdk/cloud/model/ZelvarUser.h"

using namespace sharedfolders;

ZVCreateDirectoryViewController::ZVCreateDirectoryViewController(const QString& folderDefaultName) {
  setTitle("新建共享目录");
  const ZelvarUserPtr user = ZVUserManager::sharedInstance()->user();
  const QString proposal = (user ? user->name() : QString()) + "新建的共享目录";
  textField->setText(folderDefaultName.isEmpty() ? proposal : folderDefaultName);
}

void ZVCreateDirectoryViewController::viewDidLoad() {
  NameFormViewController::viewDidLoad();
  setBanner("share_creat", "编辑目录名称");
  setBarButton("下一步", [this] { create(); });
}

void ZVCreateDirectoryViewController::create() {
  constexpr int64_t kSharedFolderType = 1;
  view()->endEditing();
  if (textField->text().isEmpty()) return ZVMessageTip::error("请输入目录名称");
  if (std::exchange(isCreating_, true)) return;
  ZVMessageTip::loading("创建中");
  const auto goOn = weakly([this](const ZelvarDirPtr& dir) {
    isCreating_ = false;
    if (!dir) return;
    ZVNotification::postNotificationName(kFileRemovedNotification, nullptr);
    push(*this, std::make_shared<ZVInviteFriendsViewController>(dir));
  });
  const auto answered = [goOn](const ZelvarDirPtr& dir, const platform::Error& error) {
    error ? ZVMessageTip::error(cloudErrorDesc(error, "共享目录创建失败"))
          : ZVMessageTip::hide(true);
    goOn(error ? nullptr : dir);
  };
  sdk().createShareAlbum(textField->text(), {}, kSharedFolderType, platform::onMain(answered));
}
