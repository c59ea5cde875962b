#include "service/access/AccessServer.h"
#include "service/account/CloudCaller.h"
#include "service/web/Responses.h"
#include "service/web/Services.h"

namespace service {
namespace {

constexpr const char* kChatAppId = "gx0001";
constexpr const char* kEventPath = "/analytics/upload";
constexpr int kInvalidCredential = 40001;

base::HttpResponse refusal() {
  return json({{"errcode", kInvalidCredential}, {"errmsg", "invalid credential"}});
}

base::HttpResponse refreshToken(const Web::Context& context, const base::HttpRequest& request) {
  if (request.query("appid") != kChatAppId) return refusal();
  const auto token = context.access.renewAccessToken(request.query("refresh_token"));
  return token ? json({{"access_token", QString::fromStdString(*token)}}) : refusal();
}

base::HttpResponse userInfo(const Web::Context& context, const base::HttpRequest& request) {
  const auto holder =
      context.access.holderOf(request.query("access_token"), request.query("openid"));
  if (!holder) return refusal();
  const auto account =
      CloudCaller(context.cloud, holder->user)
          .ask<zelvar::DiskUserInfoGetMsgRsp>(2201, zelvar::DiskUserInfoGetMsgReq());
  return json({{"openid", QString::fromStdString(request.query("openid"))},
               {"nickname", QString::fromStdString(account.nickname())},
               {"headimgurl", QString::fromStdString(context.cloud.avatar(holder->user))}});
}

}  // namespace

const WebService kChatPlatform{
    [](base::Deployment& deployment, const std::string& origin) {
      deployment.setText("chat.url", origin);
      deployment.setText("chat.appid", kChatAppId);
    },
    [](Web& web) {
      web.add("/sns/oauth2/refresh_token", std::bind_front(refreshToken, std::cref(web.context())));
      web.add("/sns/userinfo", std::bind_front(userInfo, std::cref(web.context())));
    }};

const WebService kStatistics{
    [](base::Deployment& deployment, const std::string& origin) {
      deployment.setText("report.url", origin);
      deployment.setText("analytics.url", origin + kEventPath);
    },
    [](Web& web) {
      for (const char* const path : {"/zelvar", "/w.cgi", kEventPath}) {
        web.add(path, [](const base::HttpRequest&) { return base::HttpResponse{}; });
      }
    }};

}  // namespace service
