#include "app/features/files/directory/OtherAccountHint.h"

#include "app/common/items/CloudItems.h"
#include "app/services/account/ZVLoginManager.h"
#include "app/services/account/ZVUserManager.h"
#include "base/Process.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/ui/controls/Button.h"
#include "platform/ui/pages/Question.h"
#include "platform/ui/view/Fonts.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarUser.h"

namespace files {
namespace {

const QColor kLinkColor(48, 145, 242);
constexpr QSizeF kButtonSize(100, 24);
constexpr double kButtonBelowCenter = 120;

/// Such as "10001(KX)"; null without one.
QString lastLoginUser() {
  ZVLoginManager& logins = *ZVLoginManager::sharedInstance();
  for (const ZelvarUserPtr& user : logins.loginHistory()) {
    if (user->uin() == ZVUserManager::sharedInstance()->uin()) continue;
    if (logins.loginType() == ZVLoginType::none) return {};
    return logins.loginType() == ZVLoginType::kx
               ? QString("%1(%2)").arg(QString::number(user->uin()), QString("KX"))
               : QString("%1(%2)").arg(user->name(), QString("Gabblo"));
  }
  return {};
}

void exchangeAccount() {
  ui::Question{.message = "确定注销当前账号?"}.ask(
      [] { ZVLoginManager::sharedInstance()->logoutWithTips(); });
}

void updateEmptyView(ZVEmptyView& view, const QString& account) {
  ui::Label& detail = *view.detailTextLabel();
  detail.setRuns({{"内容为空,切换账号", detail.font(), detail.textColor()},
                  {account, detail.font(), kLinkColor},
                  {"试试", detail.font(), detail.textColor()}});
  const auto button = view.add(std::make_shared<ui::Button>());
  button->onTap([](ui::Control&) { exchangeAccount(); });
  button->setFrame(QRectF(QPointF(), kButtonSize));
  button->setCenter(view.bounds().center() + QPointF(0, kButtonBelowCenter));
  const auto title = button->add(std::make_shared<ui::Label>());
  title->setRuns({{"切换账号", ui::systemFont(16), kLinkColor, /*underline=*/true}});
  title->setAlignment(Qt::AlignHCenter);
  title->setFrame(button->bounds());
  view.setTakesTouches(true);
}

}  // namespace

void addOtherAccountHint(const ZVEmptyView::Ptr& view) {
  const QString account = lastLoginUser();
  const ZelvarDirPtr root = rootZelvarDir();
  if (account.isEmpty() || !root) return;
  const auto show =
      platform::onMain(view->weakly([&view = *view, account] { updateEmptyView(view, account); }));
  platform::Queue::global().async([show, key = root->dirkey()] {
    base::shared<ZelvarSDK>()->fetchDirFileList(
        key, [show](const ZelvarDirList& dirs, const ZelvarFileList& files, bool finished,
                    ZelvarDataFrom, const platform::Error& error) {
          if (finished && !error && dirs.isEmpty() && files.isEmpty()) show();
        });
  });
}

}  // namespace files
