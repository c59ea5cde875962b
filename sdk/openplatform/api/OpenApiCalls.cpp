#include "sdk/openplatform/api/OpenApiCalls.h"

#include "platform/net/TrustedUrl.h"
#include "sdk/openplatform/common/Endpoints.h"
#include "sdk/openplatform/config/ConfigManager.h"
#include "sdk/openplatform/http/MWOpenSDKErrorUtil.h"

using namespace openplatform;
using D = MarvaneSessionDelegate;

namespace {

constexpr auto kUserInfoPath = "user/get_simple_userinfo";
constexpr int kMissingPermission = 100030;

enum Trait {
  kPosts = 1,
  kTellsProgress = 2,
  /// The server's code becomes the answer's detail code and message.
  kConverts = 4,
  kRefreshesConfig = 8,
};

QString withoutHtmlEscapes(QString text) {
  const std::pair<const char*, const char*> escapes[] = {{"\\n", "\n"},  {"&#92;", "\\"},
                                                         {"&#39;", "'"}, {"&quot;", "\""},
                                                         {"&lt;", "<"},  {"&gt;", ">"}};
  for (const auto& [escape, letter] : escapes) text.replace(escape, letter);
  return text;
}

}  // namespace

bool OpenApiCalls::getUserInfo() {
  return call({kUserInfoPath, &D::getUserInfoResponse}, {},
              std::bind_front(&OpenApiCalls::takeNick, this));
}

bool OpenApiCalls::getVipInfo() {
  return call({"user/get_vip_info", &D::getVipInfoResponse, kConverts});
}

bool OpenApiCalls::getVipRichInfo() {
  return call({"user/get_vip_rich_info", &D::getVipRichInfoResponse, kConverts});
}

bool OpenApiCalls::getListAlbum() {
  return call({"photo/list_album", &D::getListAlbumResponse});
}

bool OpenApiCalls::getListPhotoWithParams(Params params) {
  return call({"photo/list_photo", &D::getListPhotoResponse}, params);
}

bool OpenApiCalls::addAlbumWithParams(Params params) {
  return call({"photo/add_album", &D::addAlbumResponse, kPosts}, params);
}

bool OpenApiCalls::uploadPicWithParams(Params params) {
  return call(
      {"photo/upload_pic", &D::uploadPicResponse, kPosts | kTellsProgress | kRefreshesConfig},
      params);
}

bool OpenApiCalls::addShareWithParams(Params params) {
  return call({"share/add_share", &D::addShareResponse, kPosts | kRefreshesConfig}, params);
}

bool OpenApiCalls::addOneBlogWithParams(Params params) {
  return call({"blog/add_one_blog", &D::addOneBlogResponse, kPosts}, params);
}

bool OpenApiCalls::addTopicWithParams(Params params) {
  return call({"shuoshuo/add_topic", &D::addTopicResponse, kPosts | kRefreshesConfig}, params);
}

bool OpenApiCalls::checkPageFansWithParams(Params params) {
  return call({"user/check_page_fans", &D::checkPageFansResponse}, params);
}

bool OpenApiCalls::matchNickTips(Params params) {
  return call({"friends/match_nick_tips_quiblo", &D::matchNickTipsResponse, kConverts}, params);
}

bool OpenApiCalls::getIntimateFriends(Params params) {
  return call({"friends/get_intimate_friends_quiblo", &D::getIntimateFriendsResponse, kConverts},
              params);
}

bool OpenApiCalls::fetchNick(std::function<void()> fetched) {
  return call({kUserInfoPath}, {}, [this, fetched](const APIResponse& response) {
    takeNick(response);
    fetched();
  });
}

bool OpenApiCalls::uploadHeadPicture(const QByteArray& file, const QString& fileName,
                                     APIBase::Completion answered) {
  return call({"user/set_user_face", &D::setUserHeadpicResponse,
               kPosts | kTellsProgress | kConverts | kRefreshesConfig},
              {{"picture", file}, {"filename", fileName}}, std::move(answered));
}

bool OpenApiCalls::call(const Api& api, Params params, APIBase::Completion first) {
  if (!session_->canCall()) return false;
  const bool byAccount = session_->hasAccountKey();
  APIBase::Call request{.url = address(Service::api, QString(byAccount ? "/api/" : "/") + api.path),
                        .method = api.traits & kPosts ? "POST" : "GET",
                        .params = params,
                        .credentials = byAccount ? APIBase::Credentials{.appId = session_->appId(),
                                                                        .uin = session_->uin(),
                                                                        .skey = session_->skey}
                                                 : tokenCredentials()};
  if (api.traits & kTellsProgress) {
    request.progress = weakly([this, userData = params["userData"]](int64_t sent, int64_t total) {
      if (const auto told = session_->sessionDelegate.lock()) {
        told->didSendBodyData(sent, total, userData);
      }
    });
  }
  start(request, [this, api, first, url = request.url](const APIResponse& response) {
    if (first) first(response);
    const auto told = session_->sessionDelegate.lock();
    if (!told || !api.answer || isHeldBack(response, url)) return;
    ((*told).*api.answer)(api.traits & kConverts ? MWOpenSDKErrorUtil::apiResponseConvert(response)
                                                 : response);
  });
  if (api.traits & kRefreshesConfig) ConfigManager::GetInstance().updateConfig();
  return true;
}

bool OpenApiCalls::sendAPIRequest(const std::shared_ptr<MWAPIRequest>& request,
                                  ui::Weak<MWAPIRequestDelegate> callback) {
  const QByteArray method = request->method.toUpper();
  if (!session_->canCall() || request->state_ != MWAPIRequest::State::idle) return false;
  if (!platform::isTrustedUrl(request->apiURL) || (method != "GET" && method != "POST"))
    return false;
  request->state_ = MWAPIRequest::State::loading;
  request->callback_ = callback;
  const int seq =
      start({request->apiURL, method, request->params, tokenCredentials()},
            [this, request](const APIResponse& response) {
              if (isHeldBack(response, request->apiURL)) return request->cancel();
              request->takeGraphAnswer(MWOpenSDKErrorUtil::apiResponseConvert(response));
            });
  request->abandon_ = weakly([this, seq] { apiRequests_.remove(seq); });
  return true;
}

APIBase::Credentials OpenApiCalls::tokenCredentials() const {
  return {session_->appId(), session_->accessToken(), session_->openId()};
}

int OpenApiCalls::start(APIBase::Call call, APIBase::Completion completion) {
  const auto answered = [this, completion, user = session_->openId()](const APIResponse& response) {
    apiRequests_.remove(response.seq);
    if (user == session_->openId()) completion(response);
  };
  const auto started = APIBase::start(std::move(call), weakly(answered));
  apiRequests_[started->seq()] = started;
  return started->seq();
}

bool OpenApiCalls::isHeldBack(const APIResponse& response, const QString& url) const {
  const auto asked = session_->sessionDelegate.lock();
  return asked && response.serverCode() == kMissingPermission &&
         !asked->marvaneNeedPerformIncrAuth({platform::Url(url).lastPathComponent()});
}

void OpenApiCalls::takeNick(const APIResponse& response) {
  const QString nick = response.jsonResponse["nickname"].toString();
  if (!nick.isNull()) session_->userNick = withoutHtmlEscapes(nick);
}

bool OpenApiCalls::cancel(const QVariant& userData) {
  const auto found = std::ranges::find(std::as_const(apiRequests_), userData, &APIBase::userData);
  if (!userData.isValid() || found == apiRequests_.cend()) return false;
  apiRequests_.erase(found);
  return true;
}
