#include "app/shared/share/ZVShareManager.h"

#include "app/common/LogModules.h"
#include "app/services/account/ZVUserManager.h"
#include "app/shared/share/ViewControllerMessage.h"
#include "app/shared/share/ZVShareObject.h"
#include "app/shared/share/menus/ZVShareActionViewController.h"
#include "app/shared/share/partners/KXSharing.h"
#include "app/shared/share/partners/PartnerApps.h"
#include "app/shared/views/messages/LoadingTip.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "base/Process.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/ui/pages/Alert.h"
#include "platform/ui/pages/TopPage.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Screen.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarDir.h"
#include "sdk/cloud/model/ZelvarUser.h"
#include "sdk/patch/runtime/Stubs.h"

namespace {

using partners::App;

const QString kInvitation = QStringLiteral("邀请您加入共享目录");

QString invitationBySelf() {
  const ZelvarUserPtr user = ZVUserManager::sharedInstance()->user();
  return user ? user->name() + kInvitation : kInvitation;
}

bool sendInvitation(const ZelvarDir& dir, const QString& link, ShareEntrance target) {
  partners::Message message{.title = kInvitation,
                            .description = dir.name(),
                            .url = link,
                            .thumbData = ui::pngFile(ui::Image::named("ico_folder_share_large"))};
  if (target == ShareEntrance::kx) {
    const int code = partners::send(partners::Destination::kxChat, message);
    if (code != partners::kSent)
      platform::logError(kModuleShare, QString("KX分享失败 code: %1").arg(code));
    return code == partners::kSent;
  }
  if (target != ShareEntrance::gabblo) return false;
  if (!partners::supportsApi(App::gabblo)) {
    partners::openStorePage(App::gabblo);
    return false;
  }
  message.title = invitationBySelf();
  return partners::send(partners::Destination::gabbloChat, message) == partners::kSent;
}

void offerOtherEntrances(ui::ViewController& page, const ZelvarDir& dir, const QString& link,
                         ShareEntrance failed) {
  const auto labelOf = [](ShareEntrance entrance) {
    return QString(kShareEntrances.at(static_cast<size_t>(entrance)).label);
  };
  const auto sheet =
      ui::Alert::make({}, QString("无法通过%1发送邀请，请选择其它方式").arg(labelOf(failed)),
                      ui::AlertStyle::sheet);
  const auto offer = [&](ShareEntrance entrance, auto send) {
    sheet->addButton(labelOf(entrance), ui::AlertButton::normal, page.weakly(send));
  };
  const QString text = invitationBySelf() + "：" + dir.name();
  offer(ShareEntrance::mail, [&page, text, link] {
    sendEmailWithSubject(
        page, text, {},
        QString("%1<br><a href=\"%2\">%2</a>").arg(text.toHtmlEscaped(), link.toHtmlEscaped()));
  });
  offer(ShareEntrance::sms, [&page, text, link] { sendSMSWithMessage(page, text + '\n' + link); });
  offer(ShareEntrance::copyLink, [link] {
    if (ui::Host* const host = ui::Screen::main().host()) host->setClipboardText(link);
    ZVMessageTip::tip("外链地址已复制");
  });
  sheet->addCancel("取消");
  sheet->show(&page);
}

}  // namespace

const std::shared_ptr<ZVShareManager>& ZVShareManager::sharedInstance() {
  return base::shared<ZVShareManager>();
}

ZVShareManager::ZVShareManager() {
  partners::kx::registerApp();
}

bool ZVShareManager::isShareEntranceEnable(ShareEntrance entrance) const {
  PATCHABLE(ZVShareManager::isShareEntranceEnable, entrance);
  if (entrance == ShareEntrance::none) return true;
  const ShareEntranceInfo& info = kShareEntrances.at(static_cast<size_t>(entrance));
  const App app = entrance < ShareEntrance::gabblo ? App::kx : App::gabblo;
  if (info.leadsToApp() && !partners::isInstalled(app)) return false;
  return (shareFlag_ & info.flag) == info.flag;
}

void ZVShareManager::showShareViewController(const ZelvarItemList& items,
                                             std::function<void(bool)> completion) {
  PATCHABLE(ZVShareManager::showShareViewController, items, completion);
  if (const auto held = shareViewController_) {
    if (held->isOnScreen()) return;
    held->dismissSelf();
  }
  shareViewController_ = std::make_shared<ZVShareActionViewController>(items, completion);
  shareViewController_->setRemoved([this] { shareViewController_ = nullptr; });
  if (!shareViewController_->showInKeyWindow())
    platform::logError(kModuleShare, "keyWindow is not UIWindow!");
}

void ZVShareManager::inviteShareDir(const ZelvarDirPtr& dir, uint64_t ownerUin,
                                    ShareEntrance target, ui::Weak<ui::ViewController> page) {
  const auto loadingTip = std::make_shared<LoadingTip>();
  loadingTip->show();
  const auto answered = [=](const QString& link, const platform::Error& error) {
    loadingTip->hide();
    const auto shown = page.lock();
    // A second click may have been heard before the page for the first one came.
    if (!shown || ui::presentedOver(*shown)) return;
    if (error || link.isEmpty()) {
      platform::logError(
          kModuleShare, QString("inviteShareAlbum error: %1 %2").arg(error.domain).arg(error.code));
      return ZVMessageTip::error(shareLinkErrorDesc(error));
    }
    if (sendInvitation(*dir, link, target) || !shown->isVisible()) return;
    if (!ui::presentedOver(*shown)) offerOtherEntrances(*shown, *dir, link, target);
  };
  base::shared<ZelvarSDK>()->inviteShareAlbum(dir, ownerUin, platform::onMain(answered));
}
