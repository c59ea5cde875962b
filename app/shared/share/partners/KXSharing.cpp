#include "app/shared/share/partners/KXSharing.h"

#include "app/common/LogModules.h"
#include "base/Process.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/text/Text.h"
#include "sdk/openplatform/auth/MarvaneOAuth.h"
#include "sdk/openplatform/share/KXApiInterface.h"
#include "sdk/openplatform/web/MWWebViewKit.h"

namespace partners::kx {
namespace {

struct Registration {
  const std::shared_ptr<MarvaneOAuth> auth = std::make_shared<MarvaneOAuth>(kAppId);
};

struct ResultReceiver : KXApiInterfaceDelegate {
  void onResp(const SendMessageToKXResp& response) override {
    if (response.result != "-4") showResult(response.result == "0");
    platform::logInfo(kModuleShare, QString("KX share result: %1").arg(response.result.toInt()));
  }
};

KXApiObjectPtr contentOf(const Message& message) {
  if (message.imageData.isEmpty()) {
    const auto card = std::make_shared<KXApiNewsObject>();
    card->url = platform::Url(message.url);
    card->previewImageData = message.thumbData;
    return card;
  }
  const auto picture = std::make_shared<KXApiImageObject>();
  picture->data = message.imageData;
  picture->previewImageData = message.thumbData;
  return picture;
}

}  // namespace

void registerApp() {
  base::shared<Registration>();
}

int send(Destination destination, const Message& message) {
  registerApp();
  const SendMessageToKXReq request{contentOf(message)};
  // A long text must not make the messenger refuse the share.
  request.message->title = platform::cut(message.title, KXApiObject::kLongestTitle);
  request.message->description =
      platform::cut(message.description, KXApiObject::kLongestDescription);
  return static_cast<int>(destination == Destination::tovra
                              ? KXApiInterface::SendReqToTovra(request)
                              : KXApiInterface::sendReq(request));
}

void closePages() {
  MWWebViewKit::closeAllWindows();
}

bool handleOpenURL(const platform::Url& url) {
  const auto& auth = base::shared<Registration>()->auth;
  ResultReceiver receiver;
  return KXApiInterface::handleOpenURL(url, receiver) || auth->handleOpenURL(url);
}

}  // namespace partners::kx
