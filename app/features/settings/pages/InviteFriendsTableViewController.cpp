#include "app/features/settings/pages/InviteFriendsTableViewController.h"

#include "app/shared/screens/settings/SettingsCells.h"
#include "app/shared/share/ViewControllerMessage.h"
#include "app/shared/share/qrcode/ZVQRCodeHandler.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/foundation/Deployment.h"
#include "platform/ui/view/ImageView.h"

namespace {

constexpr int kCodeSection = 1;
constexpr int kCodeSide = 190;

QString downloadPage() {
  return platform::deploymentText("web.origin") + "/d";
}

/// The sentence, then the two download links in the places of %1 and %2.
QString invitation(const QString& linksFormat) {
  return "我最近在使用Zelvar，照片快速无损备份，方便分享给Gabblo和KX的好友，"
         "还支持在线文档预览、写笔记、看视频、备份通讯录，快来试试吧!" +
         linksFormat.arg(downloadPage() + "?t=android", downloadPage() + "?t=apple");
}

void inviteByMail(ui::ViewController& page) {
  const QString body = invitation("<p>Android版：<a href='%1'>%1</a><p>iOS版: <a href='%2'>%2</a>");
  if (!sendEmailWithSubject(page, "Zelvar分享邮件", {}, body)) {
    ZVMessageTip::warnning("无法发送邮件,请确认邮箱帐号是否设置");
  }
}

void inviteByTextMessage(ui::ViewController& page) {
  if (!sendSMSWithMessage(page, invitation("\n Android 版：%1 \n  iOS 版：%2 \n"))) {
    ZVMessageTip::warnning("无法发送短信");
  }
}

constexpr struct {
  const char* title;
  void (*invite)(ui::ViewController&);
} kWays[] = {{"发送电子邮件", inviteByMail}, {"发送短信", inviteByTextMessage}};

class SettingsQRCodeTableViewCell final : public SettingsBaseTableViewCell {
 public:
  SettingsQRCodeTableViewCell()
      : code_(contentView()->add(std::make_shared<ui::ImageView>(
            ZVQRCodeHandler::encodeText(downloadPage(), {3 * kCodeSide, 3 * kCodeSide})))) {
    textLabel()->setText("二维码");
    setShowsPressedColor(false);
  }
  void layout() override {
    SettingsBaseTableViewCell::layout();
    textLabel()->setFrame({15, 0, width() - 30, 45});
    code_->setFrame({(width() - kCodeSide) / 2, 52, kCodeSide, kCodeSide});
  }

 private:
  const ui::ViewPtr code_;
};

}  // namespace

InviteFriendsTableViewController::InviteFriendsTableViewController()
    : TablePage("邀请好友使用", ui::TableStyle::grouped) {}

int InviteFriendsTableViewController::numberOfRowsInSection(ui::TableView&, int section) {
  return section == kCodeSection ? 1 : static_cast<int>(std::size(kWays));
}

std::optional<double> InviteFriendsTableViewController::heightForRowAtIndexPath(
    ui::TableView&, ui::IndexPath path) {
  return path.section == kCodeSection ? 271 : 45;
}

ui::CellPtr InviteFriendsTableViewController::cellForRowAtIndexPath(ui::TableView&,
                                                                    ui::IndexPath path) {
  if (path.section == kCodeSection) return dequeue<SettingsQRCodeTableViewCell>();
  const auto cell = dequeue<SettingsTableViewCell>();
  cell->nameLabel()->setText(kWays[path.item].title);
  cell->showArrow();
  return cell;
}

void InviteFriendsTableViewController::didTapRow(ui::IndexPath path) {
  if (path.section != kCodeSection) kWays[path.item].invite(*this);
}
