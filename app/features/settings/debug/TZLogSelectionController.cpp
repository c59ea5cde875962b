#include "app/features/settings/debug/TZLogSelectionController.h"

#include <QFileInfo>

#include "app/services/account/ZVUserManager.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/desk/MessageComposer.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/files/Files.h"
#include "platform/ui/pages/Alert.h"
#include "platform/ui/pages/NavigationItem.h"
#include "sdk/link/facade/NewQelSdkHelper.h"

using desk::MessageComposer;

namespace {

void closeComposer(MessageComposer& composer, MessageComposer::Result result) {
  composer.dismiss(true, [result] {
    if (result == MessageComposer::Result::cancelled) return;
    const bool isSent = result == MessageComposer::Result::sent;
    const auto alert = ui::Alert::make("提示信息", isSent ? "邮件已经发送" : "邮件发送失败");
    alert->addCancel("确定");
    alert->show();
  });
}

}  // namespace

TZLogSelectionController::TZLogSelectionController()
    : DebugPage("选择日期"),
      logFiles_(NewQelSdkHelper::sharedInstance()->showAllLogFileName()),
      chosen_(logFiles_.value(0)) {}

void TZLogSelectionController::viewDidLoad() {
  DebugPage::viewDidLoad();
  navigationItem()->setRightItem(
      ui::BarItem::text("发送", weakly([this](ui::BarItem&) { didSendEmail(); })));
}

auto TZLogSelectionController::menus() -> std::vector<Entry> {
  std::vector<Entry> entries;
  for (const QString& path : logFiles_) {
    entries.push_back({path, [this, path] { chosen_ = path; }, path == chosen_});
  }
  return entries;
}

void TZLogSelectionController::didSendEmail() {
  if (!desk::Outbox::shared().canSend(desk::Message::Kind::mail)) {
    return ZVMessageTip::warnning("请配置系统邮箱：设置 -- 邮件、通讯录、日历 -- 添加账户");
  }
  const auto log = platform::files::read(chosen_);
  if (!log) return ZVMessageTip::warnning("无法读取日志文件");
  const QString uin = QString::number(ZVUserManager::sharedInstance()->uin());
  const desk::Message mail{
      .recipients = {uin + '@' + platform::deploymentText("mail.domain")},
      .subject = uin,
      .attachments = {{*log, "text/txt", uin + '_' + QFileInfo(chosen_).fileName() + ".txt"}}};
  present(std::make_shared<MessageComposer>(mail, closeComposer), true);
}
