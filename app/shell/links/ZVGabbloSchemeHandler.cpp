#include "app/shell/links/ZVGabbloSchemeHandler.h"

#include "app/common/LogModules.h"
#include "app/services/account/ZVLoginManager.h"
#include "app/shared/share/partners/PartnerApps.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/Log.h"
#include "sdk/chatapp/GXApi.h"

namespace {

bool isSignedIn() {
  return ZVLoginManager::sharedInstance()->loginState() == ZVLoginState::loggedIn;
}

void signIn(const SendAuthResp& response) {
  if (!ZVLoginManager::closeGabbloRequest(response.state)) {
    return platform::logError(
        kModuleNone, "an authorisation of the chat app that answers no request is ignored");
  }
  if (response.errCode != GXSuccess || response.code.isEmpty() || isSignedIn()) return;
  ZVSchemeHandler::showReturnSpinner();
  ZVLoginManager::sharedInstance()->loginWithGabbloCode(response.code, {});
}

class Receiver final : public GXApiDelegate {
 public:
  void onReq(const GXReq& request) override {
    const auto* const launch = std::get_if<LaunchFromGXReq>(&request);
    if (!launch || launch->message.messageExt.isEmpty()) return;
    ZVGabbloSchemeHandler().openURL(
        {.url = platform::Url(launch->message.messageExt), .isFromLaunch = true});
  }

  void onResp(const GXResp& response) override {
    if (const auto* auth = std::get_if<SendAuthResp>(&response)) signIn(*auth);
    const auto* const share = std::get_if<SendMessageToGXResp>(&response);
    if (share && share->errCode != GXErrCodeUserCancel) {
      partners::showResult(share->errCode == GXSuccess);
    }
  }
};

}  // namespace

QString ZVGabbloSchemeHandler::scheme() {
  return platform::deploymentText("chat.appid");
}

bool ZVGabbloSchemeHandler::openURL(const IncomingLink& link) const {
  if (GXApi::isAuthOpenUrl(link.url) && isSignedIn()) return false;
  Receiver receiver;
  return GXApi::handleOpenURL(link.url, receiver);
}
