#include "sdk/openplatform/http/APIBase.h"

#include "base/Process.h"
#include "sdk/openplatform/common/MwApiTool.h"
#include "sdk/openplatform/http/MWOpenSDKErrorUtil.h"

namespace {

struct Sequence {
  int last = 0;
};

QVariantMap withCredentials(QVariantMap params, const APIBase::Credentials& who) {
  params.insert(openplatform::variantsOf(MwApiTool::SDKInfo()));
  params["format"] = "json";
  const std::pair<const char*, QString> entries[] = {{"oauth_consumer_key", who.appId},
                                                     {"access_token", who.accessToken},
                                                     {"openid", who.openId},
                                                     {"uin", who.uin},
                                                     {"skey", who.skey}};
  for (const auto& [key, value] : entries) {
    if (!value.isNull()) params[key] = value;
  }
  return params;
}

}  // namespace

int APIBase::getApiBaseSeq() {
  return ++base::shared<Sequence>()->last;
}

std::shared_ptr<APIBase> APIBase::start(Call call, Completion completion) {
  const auto started = std::make_shared<APIBase>(std::move(call), std::move(completion));
  started->attempt();
  return started;
}

APIBase::APIBase(Call call, Completion completion)
    : userData_(call.params.take("userData")),
      request_{call.url, call.method, withCredentials(call.params, call.credentials)},
      progress_(std::move(call.progress)),
      completion_(std::move(completion)),
      attemptsLeft_(std::min(call.needTriedCounts, kMostAttempts)) {}

void APIBase::attempt() {
  --attemptsLeft_;
  const auto done = [weak = weak_from_this()](const auto& response, const auto& error) {
    if (const auto self = weak.lock()) self->loaded(response.body, error);
  };
  connection_ = MarvaneRequest::connect(request_, done, progress_);
}

void APIBase::loaded(const QByteArray& body, const platform::Error& failure) {
  connection_ = nullptr;
  const auto [result, error] =
      failure ? MarvaneRequest::Parsed{{}, failure} : MarvaneRequest::parseJsonResponse(body);
  const bool isObject = !error && result.typeId() == QMetaType::QVariantMap;
  if (!isObject && attemptsLeft_ > 0) return attempt();

  APIResponse response;
  response.seq = seq_;
  response.userData = userData_;
  if (error) {
    response.errorMsg =
        error.text.isEmpty() ? MWOpenSDKErrorUtil::apiResponse(error).errorMsg : error.text;
  } else {
    response.message = MarvaneRequest::textOf(body);
    response.jsonResponse = result.toMap();
    if (response.jsonResponse.isEmpty()) response.errorMsg = "服务器返回内容不正确";
  }
  response.retCode = response.jsonResponse.isEmpty() ? 1 : 0;
  std::exchange(completion_, {})(response);
}
