#include "app/features/sharedfolders/ZVCreateDirectoryViewController.h"

#include "app/features/sharedfolders/FolderRequests.h"
#include "app/features/sharedfolders/ZVInviteFriendsViewController.h"
#include "app/services/account/ZVUserManager.h"
#include "app/shared/actions/ActionSupport.h"
#include "app/shared/share/ZVShareDocGroupsManager.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/ui/pages/Steps.h"
#include "sdk/cloud/model/ZelvarUser.h"

using namespace sharedfolders;

namespace {

/// The user's own, with nobody and nothing in it: any other may be a friend's, or hold what those
/// who are invited now must not see.
bool isLikeNew(const ZelvarDir& dir) {
  return ownerUinOf(dir) == static_cast<uint64_t>(ZVUserManager::sharedInstance()->uin()) &&
         dir.user_count() <= 1 && dir.file_count() == 0;
}

}  // namespace

ZVCreateDirectoryViewController::ZVCreateDirectoryViewController(const QString& folderDefaultName)
    : NameFormViewController("新建共享目录") {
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
  view()->endEditing();
  if (textField->text().trimmed().isEmpty()) return ZVMessageTip::error("请输入目录名称");
  // The second half of a double tap may come when the folder is there already.
  if (!ui::isOnTop(*this) || std::exchange(isCreating_, true)) return;
  ZVMessageTip::loading("创建中");
  hasFailed_ ? findOrSend() : send();
}

/// The earlier request may have made the folder, and only its answer was lost. Holds the page, as
/// send() does.
void ZVCreateDirectoryViewController::findOrSend() {
  const auto listed = [this, self = ui::strong(this)](const ZelvarDirList& dirs, bool final,
                                                      const platform::Error& error) {
    if (!final) return;
    if (error) return didCreate(nullptr, error);
    const auto made = std::ranges::find_if(dirs, [this](const ZelvarDirPtr& dir) {
      return dir->name() == textField->text() && isLikeNew(*dir);
    });
    made == dirs.end() ? send() : didCreate(*made, {});
  };
  ZVShareDocGroupsManager::sharedInstance()->fetchShareAlbumList(listed);
}

void ZVCreateDirectoryViewController::send() {
  constexpr int64_t kSharedFolderType = 1;
  // Holds the page: the user hears of the outcome also after leaving it.
  const auto answered = [self = ui::strong(this)](const ZelvarDirPtr& dir,
                                                  const platform::Error& error) {
    self->didCreate(dir, error);
  };
  sdk().createShareAlbum(textField->text(), {}, kSharedFolderType, platform::onMain(answered));
}

void ZVCreateDirectoryViewController::didCreate(const ZelvarDirPtr& dir,
                                                const platform::Error& error) {
  isCreating_ = false;
  hasFailed_ = bool(error);
  if (error) return actions::showFailure(error, "共享目录创建失败");
  ZVMessageTip::hide(true);
  actions::reloadLists();
  ui::push<ZVInviteFriendsViewController>(*this, dir);
}
