#include "app/share/ZVShareManager.h"

#include "app/account/ZVUserManager.h"
#include "app/common/LogModules.h"
#include "app/common/PartnerApps.h"
#include "app/share/menus/ZVShareActionViewController.h"
#include "base/Process.h"
#include "platform/foundation/Log.h"
#include "platform/ui/view/Drawing.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarDir.h"
#include "sdk/cloud/model/ZelvarUser.h"

namespace {

using partners::App;

void logError(const QString& text) {
  platform::log(base::LogLevel::error, kModuleShare, text);
}

void sendInvitation(const ZelvarDir& dir, const QString& link, ShareEntrance target) {
  partners::Message message{
      .title = "邀请您加入共享目录",
      .description = dir.name(),
      .url = link,
      .thumbData = ui::jpegFile(ui::Image::named("ico_folder_share_large"), 0.7)};
  if (target == ShareEntrance::kx) {
    const int code = partners::send(partners::Destination::kxChat, message);
    if (code != partners::kSent) logError(QString("KX分享失败 code: %1").arg(code));
  } else if (target == ShareEntrance::gabblo) {
    if (!partners::supportsApi(App::gabblo)) return partners::openStorePage(App::gabblo);
    if (const auto user = ZVUserManager::sharedInstance()->user()) {
      message.title.prepend(user->name());
    }
    partners::send(partners::Destination::gabbloChat, message);
  }
}

}  // namespace

const std::shared_ptr<ZVShareManager>& ZVShareManager::sharedInstance() {
  return base::shared<ZVShareManager>();
}

bool ZVShareManager::isShareEntranceEnable(ShareEntrance entrance) const {
  if (entrance == ShareEntrance::none) return true;
  const ShareEntranceInfo& info = kShareEntrances.at(static_cast<size_t>(entrance));
  const App app = entrance < ShareEntrance::gabblo ? App::kx : App::gabblo;
  if (info.leadsToApp() && !partners::isInstalled(app)) return false;
  return (shareFlag_ & info.flag) == info.flag;
}

void ZVShareManager::showShareViewController(const ZelvarItemList& items,
                                             std::function<void(bool)> completion) {
  if (const auto held = shareViewController_) {
    if (held->isOnScreen()) return;
    held->dismissSelf();
  }
  shareViewController_ = std::make_shared<ZVShareActionViewController>(items, completion);
  shareViewController_->setRemoved([this] { shareViewController_ = nullptr; });
  if (!shareViewController_->showInKeyWindow()) logError("keyWindow is not UIWindow!");
}

void ZVShareManager::inviteShareDir(const ZelvarDirPtr& dir, uint64_t ownerUin,
                                    ShareEntrance target) {
  base::shared<ZelvarSDK>()->inviteShareAlbum(
      dir, ownerUin, [dir, target](QString link, platform::Error error) {
        if (error || link.isEmpty()) {
          return logError(
              QString("inviteShareAlbum error: %1 %2").arg(error.domain).arg(error.code));
        }
        base::postToMain([=] { sendInvitation(*dir, link, target); });
      });
}
