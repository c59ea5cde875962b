#include "sdk/openplatform/auth/MarvaneSession.h"

#include "platform/foundation/text/Dates.h"
#include "sdk/openplatform/objects/KXApiDatastore.h"
#include "sdk/openplatform/web/MWWebViewLoadJs.h"

void MarvaneSession::setAccessToken(const QString& token) {
  accessToken_ = KXApiDatastore::instance().webviewToken = token;
}

void MarvaneSession::setOpenId(const QString& openId) {
  openId_ = KXApiDatastore::instance().openId = openId;
}

void MarvaneSession::setUin(const QString& uin) {
  uin_ = KXApiDatastore::instance().uin = uin;
}

void MarvaneSession::setEncryToken(const QString& token) {
  encryToken_ = token;
  if (!loadJs_) loadJs_ = std::make_shared<MWWebViewLoadJs>();
  loadJs_->loadJS(appId_, openId_, token);
}

bool MarvaneSession::isSessionValid() const {
  return hasAccountKey() ||
         (!accessToken_.isNull() && expirationDate.isValid() && expirationDate > platform::now());
}

void MarvaneSession::take(const openplatform::LoginResult& granted) {
  setAccessToken(granted.accessToken);
  setOpenId(granted.openId);
  expirationDate = granted.expirationDate;
  passData = granted.passData;
  setEncryToken(granted.encryToken);
}
