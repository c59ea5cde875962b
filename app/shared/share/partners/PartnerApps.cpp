#include "app/shared/share/partners/PartnerApps.h"

#include <QPainter>

#include "app/shared/share/partners/KXSharing.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/events/Application.h"
#include "platform/foundation/text/Text.h"
#include "platform/ui/view/Drawing.h"
#include "sdk/chatapp/GXApi.h"
#include "sdk/openplatform/share/KXApiInterface.h"

namespace partners {
namespace {

/// JPEG has no transparency, and would show an icon on black.
ui::Image onWhite(const ui::Image& image) {
  if (!image) return image;
  return ui::drawImage(image.size(), image.scale(), true,
                       [&](QPainter& painter, const QRectF& whole) {
                         painter.fillRect(whole, Qt::white);
                         image.draw(painter, whole);
                       });
}

int sendToGabblo(GXScene scene, const Message& message) {
  SendMessageToGXReq request{.scene = scene};
  // A long text must not make the messenger refuse the share.
  request.message.title = platform::cut(message.title, GXMediaMessage::kLongestTitle);
  request.message.description =
      platform::cut(message.description, GXMediaMessage::kLongestDescription);
  request.message.setThumbImage(onWhite(ui::Image::decoded(message.thumbData)));
  if (message.imageData.isEmpty()) {
    request.message.mediaObject = GXWebpageObject{message.url};
  } else {
    request.message.mediaObject = GXImageObject{.imageData = message.imageData};
  }
  return GXApi::sendReq(request) ? kSent : kRefused;
}

}  // namespace

bool isInstalled(App app) {
  return app == App::kx ? KXApiInterface::isKXInstalled() : GXApi::isGXAppInstalled();
}

bool supportsApi(App app) {
  return isInstalled(app) &&
         (app == App::kx ? KXApiInterface::isKXSupportApi() : GXApi::isGXAppSupportApi());
}

void openStorePage(App app) {
  const platform::Url page(app == App::gabblo ? GXApi::getGXAppInstallUrl()
                                              : KXApiInterface::getKXInstallUrl());
  platform::Application::shared()->urlOpener().open(page);
}

int send(Destination destination, const Message& message) {
  if (destination == Destination::gabbloChat) return sendToGabblo(GXSceneSession, message);
  if (destination == Destination::gabbloTimeline) return sendToGabblo(GXSceneTimeline, message);
  return kx::send(destination, message);
}

void showResult(bool isShared) {
  ZVMessageTip::tip(isShared ? "分享成功" : "分享失败，请稍后重试");
}

}  // namespace partners
