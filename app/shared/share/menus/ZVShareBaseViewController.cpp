#include "app/shared/share/menus/ZVShareBaseViewController.h"

#include "app/common/device/CloudNetworkUtils.h"
#include "app/services/account/reports/ZVStatisticsReportManager.h"
#include "app/shared/share/ZVShareManager.h"
#include "app/shared/share/ZVUIShareAction.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/events/Application.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/view/Screen.h"

namespace {

using partners::Destination;

/// The app takes neither recipients nor attachments.
bool sendEmailByKXMail(const QString& subject, const QString& htmlBody) {
  const platform::Url compose(
      "kxmail://compose?scheme=zelvar&fromapp=zelvar&subject=" + platform::percentEncoded(subject) +
      "&mailcontent=" + platform::percentEncoded(htmlBody));
  return platform::Application::shared()->urlOpener().open(compose);
}

}  // namespace

ZVShareBaseViewController::ZVShareBaseViewController(ZelvarItemList items, Completion completion)
    : shareItems(std::move(items)), completion_(std::move(completion)) {}

std::vector<ShareEntranceInfo> ZVShareBaseViewController::offeredEntrances() {
  std::vector<ShareEntranceInfo> offered;
  for (const ShareEntranceInfo& info : kShareEntrances) {
    if (ZVShareManager::sharedInstance()->isShareEntranceEnable(info.entrance)) {
      offered.push_back(info);
    }
  }
  return offered;
}

IconStrip::Icon ZVShareBaseViewController::iconOf(const ShareEntranceInfo& info,
                                                  int statisticsCode) {
  return {info.label, info.icon, weakly([this, entrance = info.entrance, statisticsCode] {
            pressShareIconWithEntrance(entrance);
            reportTouch(statisticsCode);
          })};
}

void ZVShareBaseViewController::pressShareIconWithEntrance(ShareEntrance entrance) {
  if (!CloudNetworkUtils::isNetworkEnable()) {
    return ZVMessageTip::tip("网络未连接，请检查网络后再试");
  }
  shareWithEntrance(entrance);
}

void ZVShareBaseViewController::shareWithEntrance(ShareEntrance entrance) {
  const auto sendTo = [this](Destination destination) {
    ZVUIShareAction::shareTo(destination, shareItems, weakly([this](const platform::Error& error) {
                               didShareComplete(!error);
                             }));
  };
  switch (entrance) {
    case ShareEntrance::kx:
      return sendTo(Destination::kxChat);
    case ShareEntrance::tovra:
      return sendTo(Destination::tovra);
    case ShareEntrance::gabblo:
      return sendTo(Destination::gabbloChat);
    case ShareEntrance::cirvel:
      return sendTo(Destination::gabbloTimeline);
    case ShareEntrance::mail:
      return withShareObject(ZVShareObject::kLink | ZVShareObject::kImageData,
                             &ZVShareBaseViewController::sendEmail);
    case ShareEntrance::sms:
      return withShareObject(ZVShareObject::kLink, &ZVShareBaseViewController::sendSMS);
    case ShareEntrance::copyLink:
      return copyLink();
    case ShareEntrance::qrCode:
      return showQRCode();
    case ShareEntrance::none:
      return;
  }
}

void ZVShareBaseViewController::withShareObject(
    int parts, void (ZVShareBaseViewController::*use)(const ZVShareObject&)) {
  loadingTip_.show();
  ZVShareObject::fetchShareObject(
      shareItems, parts,
      weakly([this, use](const ZVShareObject& object, const platform::Error& error) {
        loadingTip_.hide();
        if (error || object.url.isEmpty()) return ZVMessageTip::error(shareLinkErrorDesc(error));
        // The menu stays usable during the fetch: it may be closing, or have served another tap.
        if (!isPanelHidden()) (this->*use)(object);
      }));
}

void ZVShareBaseViewController::sendEmail(const ZVShareObject& object) {
  const QString subject = QString("分享%1给您").arg(object.title);
  const QString body =
      QString("Zelvar分享：<br>我通过Zelvar分享了%1 <br>下载地址：<a href=%2>%2</a>\n")
          .arg(object.detail.toHtmlEscaped(), object.url);
  if (sendEmailByKXMail(subject, body)) return didShareComplete(true);
  if (!supportSendEmail()) return ZVMessageTip::error("无法启用邮箱功能");
  // Mail programs know the picture by its extension.
  sendEmailWithSubject(*this, subject, {}, body, object.imageData, object.title + ".jpg",
                       composerCompletion());
  hidePanel(false);
}

void ZVShareBaseViewController::sendSMS(const ZVShareObject& object) {
  const QString body =
      QString("Zelvar分享：\n我通过Zelvar分享了%1\n下载地址：%2").arg(object.detail, object.url);
  if (sendSMSWithMessage(*this, body, composerCompletion())) hidePanel(false);
}

void ZVShareBaseViewController::copyLink() {
  ZVMessageTip::loading();
  const auto finish = weakly([this](bool success) { didShareComplete(success); });
  ZVShareObject::fetchShareLink(shareItems,
                                [finish](const QString& link, const platform::Error& error) {
                                  if (error) {
                                    ZVMessageTip::error(shareLinkErrorDesc(error));
                                  } else if (link.isEmpty()) {
                                    ZVMessageTip::tip("外链地址为空");
                                  } else {
                                    if (ui::Host* const host = ui::Screen::main().host())
                                      host->setClipboardText(link);
                                    ZVMessageTip::tip("外链地址已复制");
                                  }
                                  finish(!error && !link.isEmpty());
                                });
}

void ZVShareBaseViewController::showQRCode() {
  const auto page = std::make_shared<ZVQRCodeViewController>();
  page->setDelegate(this);
  page->reloadWithFiles(shareItems);
  present(std::make_shared<ui::NavigationController>(page), true);
  hidePanel(false);
  reportResult(true);
}

MessageCompletion ZVShareBaseViewController::composerCompletion() {
  return weakly([this](desk::MessageComposer::Result result) {
    reportResult(result == desk::MessageComposer::Result::sent);
    removeSelfVeiw();
  });
}

void ZVShareBaseViewController::didShareComplete(bool success) {
  if (isPanelHidden()) return;
  close(false);
  reportResult(success);
}

void ZVShareBaseViewController::reportResult(bool success) const {
  if (completion_) base::postToMain([completion = completion_, success] { completion(success); });
}
