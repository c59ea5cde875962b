#include "sdk/openplatform/auth/MWLoginViewKit.h"

#include <QRegularExpression>

#include "platform/foundation/text/Dates.h"
#include "platform/net/NetworkFacts.h"
#include "sdk/openplatform/common/Endpoints.h"
#include "sdk/openplatform/common/MwApiTool.h"
#include "sdk/openplatform/http/APIBase.h"

using namespace openplatform;
using platform::NetworkFacts;
using Outcome = LoginResult::Outcome;

namespace {

void showNetworkAlert() {
  MwApiTool::showAlert("网络错误", "网络连接不可用。");
}

bool isFunctionName(const QString& text) {
  static const QRegularExpression name(QRegularExpression::anchoredPattern("[A-Za-z0-9_$.]+"));
  return name.match(text).hasMatch();
}

}  // namespace

MWLoginViewKit::MWLoginViewKit(Request request, LoginEnded ended)
    : request_(std::move(request)),
      ended_(std::move(ended)),
      serial_(QString::number(APIBase::getApiBaseSeq())) {
  if (request_.redirectURI.isEmpty()) request_.redirectURI = callbackHost();
  if (request_.redirectURI.contains("://")) {
    request_.redirectURI = request_.redirectURI.section("://", 1);
  }
  observer_.observe(platform::kNetworkFactsChanged, [this](const auto&) {
    if (NetworkFacts::current().status != NetworkFacts::none) return;
    observer_.removeAll();
    showNetworkAlert();
  });
}

void MWLoginViewKit::open() {
  window_->loadReqURL(pageAddress({}), "", this);
}

QString MWLoginViewKit::pageAddress(const Fields& own) const {
  Fields query = MwApiTool::SDKInfo();
  query.insert({{"response_type", "token"},
                {"client_id", request_.appId},
                {"redirect_uri", redirectTarget()},
                {"display", "mobile"},
                {"state", "test"},
                {"switch", "1"}});
  query.insert(request_.extraParams);
  if (!request_.permissions.isEmpty()) query["scope"] = request_.permissions.join(',');
  query.insert(own);
  return address(Service::login, "/oauth2.0/m_authorize?" + joinQuery(query));
}

QString MWLoginViewKit::redirectTarget() const {
  return "auth://" + request_.redirectURI;
}

QString MWLoginViewKit::getOwnBaseUrl() const {
  return ownScheme(request_.appId) + "://" + request_.redirectURI;
}

bool MWLoginViewKit::shouldStartLoad(const QString& url) {
  if (url == window_->requestUrl()) return true;
  if (url.contains(redirectTarget())) {
    takeRedirect(url);
  } else if (canHandleOpenURL(platform::Url(url))) {
    handleOpenURL(platform::Url(url));
  } else if (url == ownScheme(request_.appId) + "://cancel") {
    result_ = {Outcome::cancelled};
    window_->doClose();
  } else {
    return !url.contains("auth://browser") || handOverToBrowser(url);
  }
  return false;
}

void MWLoginViewKit::takeRedirect(const QString& url) {
  Fields fields = dictionaryByParseUrlFromSeparator(url, "#");
  if (fields.isEmpty()) fields = dictionaryByParseUrlFromSeparator(url, "?");
  for (const char* unused : {"page_type", "auth_time", "state"}) fields.remove(unused);
  if (!fields.value("access_token").isEmpty()) {
    result_ = {
        Outcome::granted,          fields.take("access_token"),
        fields.take("openid"),     platform::now().addSecs(fields.take("expires_in").toInt()),
        fields.take("encrytoken"), variantsOf(fields)};
  }
  window_->doClose();
}

bool MWLoginViewKit::handOverToBrowser(const QString& url) {
  if (openWithSafari()) return true;
  const Fields wishes = dictionaryByParseUrlFromSeparator(url, "?");
  if (wishes["fall_to_wv"] == "1") {
    window_->loadReqURL(pageAddress({{"browser_error", "1"}}), "", this);
    return false;
  }
  if (!wishes["redir"].startsWith("http")) return true;
  window_->loadReqURL(wishes["redir"], "错误", this);
  return false;
}

bool MWLoginViewKit::openWithSafari() {
  const QString key = MwApiTool::random16Str();
  const QString page =
      pageAddress({{"response_type", request_.isServerSide ? "code" : "token"},
                   {"redirect_uri", getOwnBaseUrl()},
                   {"browser", "1"},
                   {"b_time", QString::number(platform::now().toMSecsSinceEpoch())},
                   {"token_key", key},
                   {"serial", serial_}});
  bool opened = false;
  for (const char* browser : kBrowserSchemes) {
    opened = openplatform::open(browser + ("url=" + page)) || opened;
  }
  if (!opened && !openplatform::open(page)) return false;
  tokenKey_ = key;
  return true;
}

bool MWLoginViewKit::canHandleOpenURL(const platform::Url& url) const {
  return url.text().startsWith(ownScheme(request_.appId) + "://" + callbackHost()) ||
         url.text().startsWith(getOwnBaseUrl());
}

bool MWLoginViewKit::handleOpenURL(const platform::Url& url) {
  if (!canHandleOpenURL(url) || tokenKey_.isNull()) return false;
  const Fields answer =
      parseQuery(url.fragment().isNull() ? url.query() : url.fragment(), kLoginQuery);
  if (answer["serial"] != serial_) return false;
  const QString key = std::exchange(tokenKey_, {});
  if (answer["error"] == "service_disabled_use_browser" && openWithSafari()) return true;

  if (isFunctionName(answer["cb"])) {
    window_->evaluate(answer["cb"] + '(' + MwApiTool::scriptLiteral(variantsOf(answer)) + ')');
  }
  window_->doClose();
  takeBrowserAnswer(answer, key);
  return true;
}

void MWLoginViewKit::takeBrowserAnswer(const Fields& answer, const QString& key) {
  if (!answer.contains("access_token")) {
    const bool isRefusal =
        !answer.contains("error_code") && answer.value("error", "access_denied") == "access_denied";
    return finish({isRefusal ? Outcome::cancelled : Outcome::failed});
  }
  const QString token = MwApiTool::decodeAccessToken(answer["access_token"], key);
  const int seconds = answer["expires_in"].toInt();
  if (token.isEmpty() || seconds == 0) return finish({Outcome::failed});
  finish({Outcome::granted, token, answer["openid"], platform::now().addSecs(seconds)});
}

void MWLoginViewKit::didLoadWithNetworkError(const platform::Error& error) {
  if (!tokenKey_.isNull() || !ended_) return;
  const bool isOffline = error.code == platform::httpOffline;
  if (isOffline) showNetworkAlert();
  finish({isOffline ? Outcome::noNetwork : Outcome::failed});
}

void MWLoginViewKit::didFinishedWithError(const platform::Error&) {
  // A browser may still bring the answer.
  if (result_ || tokenKey_.isNull()) finish(result_.value_or(LoginResult{Outcome::cancelled}));
}

void MWLoginViewKit::finish(const LoginResult& result) {
  observer_.removeAll();
  tokenKey_ = {};
  if (const LoginEnded ended = std::exchange(ended_, {})) ended(result);
}
