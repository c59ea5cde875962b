#include "sdk/openplatform/auth/MarvaneOAuth.h"

#include "platform/events/Application.h"
#include "platform/foundation/records/Json.h"
#include "platform/net/NetworkFacts.h"
#include "sdk/openplatform/auth/MWLoginViewKit.h"
#include "sdk/openplatform/auth/OpenApi.h"
#include "sdk/openplatform/common/Endpoints.h"
#include "sdk/openplatform/common/HXAppidConvert.h"
#include "sdk/openplatform/common/MWOError.h"
#include "sdk/openplatform/common/MwApiTool.h"
#include "sdk/openplatform/config/ConfigManager.h"
#include "sdk/openplatform/config/MWDataReport.h"
#include "sdk/openplatform/http/APIBase.h"
#include "sdk/openplatform/objects/KXApiDatastore.h"
#include "sdk/openplatform/share/KXApi.h"

using namespace openplatform;

namespace {

constexpr auto kMessengerAsked = "10786";
constexpr auto kPermissionsAdded = "10788";

/// The answer may be wrapped as "callback( {...} );".
QString openIdOf(const APIResponse& response) {
  if (!response.message.startsWith("callback")) return response.jsonResponse["openid"].toString();
  const QString json = response.message.section('(', 1).section(')', 0, -2);
  return platform::jsonText(platform::jsonObject(json.toUtf8())["openid"]);
}

}  // namespace

MarvaneOAuth::MarvaneOAuth(const QString& appId, ui::Weak<MarvaneSessionDelegate> delegate) {
  const auto ids = HXAppidConvert::withAppId(appId);
  if (!ids) return;
  appId_ = KXApiDatastore::instance().appId = ids->connectionAppId;
  if (delegate) setSessionDelegate(delegate);
  KXApi::registerPluginWithId(ids->mkxAppId);

  ConfigManager& config = ConfigManager::GetInstance();
  config.appid = appId;
  config.requestConfig();
  config.requestSDKWebViewConfig();
  observer_.observe(platform::kApplicationDidBecomeActive, [this](const auto&) {
    if (state_ == AuthorizeState::waitingForKX) state_ = AuthorizeState::none;
  });
}

void MarvaneOAuth::setSessionDelegate(ui::Weak<MarvaneSessionDelegate> delegate) {
  sessionDelegate = delegate;
  OpenApi::instance().registerApp(appId_, delegate);
}

bool MarvaneOAuth::iphoneKXSupportSSOLogin() {
  return OpenApi::kxVersion() > 2;
}

bool MarvaneOAuth::iphoneTovraSupportSSOLogin() {
  return OpenApi::tovraVersion() > 4;
}

QString MarvaneOAuth::getLastErrorMsg() {
  return MWOError::getLastOAuthError();
}

void MarvaneOAuth::openSDKWebViewKXShareEnable() {
  ConfigManager::GetInstance().sdkWebViewConfigEnable = true;
}

void MarvaneOAuth::authorize(const QStringList& permissions, const Fields& extraParams,
                             ui::Weak<MarvaneLoginDelegate> delegate) {
  if (!delegate) delegate = sessionDelegate.lock();
  userNick.clear();
  start(permissions, extraParams, delegate, telling(delegate));
}

bool MarvaneOAuth::incrAuthWithPermissions(const QStringList& permissions) {
  if (permissions.isEmpty() || accessToken().isEmpty()) return false;
  start(permissions, {{"isadd", "1"}, {"access_token", accessToken()}}, sessionDelegate.lock(),
        tellingOfUpdate(kPermissionsAdded));
  return true;
}

void MarvaneOAuth::reauthorizeWithPermissions(const QStringList& permissions) {
  userNick.clear();
  start(permissions, {}, sessionDelegate.lock(), tellingOfUpdate({}));
}

void MarvaneOAuth::marvaneDialogLogin(const QString& token, const QDateTime& expiry) {
  abandonAuthorisation();
  ended_ = telling(sessionDelegate.lock());
  getOpenId({Outcome::granted, token, {}, expiry});
}

void MarvaneOAuth::logout() {
  abandonAuthorisation();
  take({});
  userNick.clear();
  OpenApi::instance().clearParam();
  if (const auto delegate = sessionDelegate.lock()) delegate->marvaneDidLogout();
}

bool MarvaneOAuth::canHandleOpenURL(const platform::Url& url) const {
  return OpenApi::instance().canHandleOpenURL(url) ||
         (loginViewKit_ && loginViewKit_->canHandleOpenURL(url));
}

bool MarvaneOAuth::handleOpenURL(const platform::Url& url) {
  const auto kit = loginViewKit_;
  return OpenApi::instance().handleOpenURL(url) || (kit && kit->handleOpenURL(url));
}

MarvaneOAuth::Ended MarvaneOAuth::telling(ui::Weak<MarvaneLoginDelegate> delegate) {
  return [delegate](Outcome outcome) {
    const auto told = delegate.lock();
    if (!told) return;
    if (outcome == Outcome::granted) return told->marvaneDidLogin();
    if (outcome == Outcome::noNetwork) return told->marvaneDidNotNetWork();
    told->marvaneDidNotLogin(outcome == Outcome::cancelled);
  };
}

MarvaneOAuth::Ended MarvaneOAuth::tellingOfUpdate(const QString& reportAction) {
  return [this, reportAction](Outcome outcome) {
    using enum MarvaneSessionDelegate::UpdateFailure;
    const bool isGranted = outcome == Outcome::granted;
    if (isGranted && !loginViewKit_ && !reportAction.isNull()) {
      MWDataReport::reportData(reportAction, appId_);
    }
    const auto told = sessionDelegate.lock();
    if (!told) return;
    if (isGranted) return told->marvaneDidUpdate();
    told->marvaneFailedUpdate(outcome == Outcome::cancelled   ? cancelled
                              : outcome == Outcome::noNetwork ? network
                                                              : notAuthorized);
  };
}

void MarvaneOAuth::start(QStringList permissions, const Fields& extraParams,
                         ui::Weak<MarvaneLoginDelegate> asked, Ended ended) {
  MwApiTool::assertMainThread();
  if (const auto delegate = asked.lock()) {
    permissions = delegate->getAuthorizedPermissions(permissions, extraParams);
  }
  if (isServerSide) permissions << "server_side";
  abandonAuthorisation();
  ended_ = std::move(ended);
  MWDataReport::reportCheck("LOGIN_CHECK_SDK", 0, 0);

  const auto answered = weakly(std::bind_front(&MarvaneOAuth::loginEnded, this));
  if (OpenApi::instance().authorizeWithPermission(permissions, answered)) {
    state_ = AuthorizeState::waitingForKX;
    MWDataReport::reportData(kMessengerAsked, appId_);
  } else if (!startWebLogin(permissions, extraParams)) {
    return;
  }
  MWDataReport::cgiLoginReport(0);
}

void MarvaneOAuth::abandonAuthorisation() {
  OpenApi::instance().forgetRequest();
  openIdCall_ = nullptr;
  loginViewKit_ = nullptr;
  ended_ = {};
  state_ = AuthorizeState::none;
}

bool MarvaneOAuth::startWebLogin(const QStringList& permissions, const Fields& extraParams) {
  const QString scheme = ownScheme(appId_);
  if (!MwApiTool::isRegistSchemeInfoPlistFile(scheme)) {
    MwApiTool::showAlert(
        "配置错误",
        QString("应用工程配置错误，scheme(%1)没有配置，请检查appid并参考SDK使用文档").arg(scheme));
    finish(Outcome::failed);
    return false;
  }
  if (platform::NetworkFacts::current().status == platform::NetworkFacts::none) {
    finish(Outcome::noNetwork);
    return false;
  }
  state_ = AuthorizeState::webLoginOpen;
  loginViewKit_ = std::make_shared<MWLoginViewKit>(
      MWLoginViewKit::Request{appId_, redirectURI, permissions, extraParams, isServerSide},
      weakly(std::bind_front(&MarvaneOAuth::loginEnded, this)));
  loginViewKit_->open();
  return true;
}

void MarvaneOAuth::loginEnded(const LoginResult& result) {
  if (result.outcome != Outcome::granted) return finish(result.outcome);
  if (result.openId.isEmpty() && !isServerSide) {
    return loginViewKit_ ? getOpenId(result) : finish(Outcome::failed);
  }
  take(result);
  finish(Outcome::granted);
}

/// The session changes only when token and open id are both there.
void MarvaneOAuth::getOpenId(const LoginResult& granted) {
  const auto answered = [this, granted](const APIResponse& response) {
    LoginResult result = granted;
    result.openId = openIdOf(response);
    if (result.openId.isEmpty()) return finish(Outcome::failed);
    loginEnded(result);
  };
  openIdCall_ = APIBase::start({.url = address(Service::api, "/oauth2.0/m_me"),
                                .credentials = {appId_, granted.accessToken}},
                               weakly(answered));
}

void MarvaneOAuth::finish(Outcome outcome) {
  state_ = AuthorizeState::none;
  if (const Ended ended = std::exchange(ended_, {})) ended(outcome);
}
