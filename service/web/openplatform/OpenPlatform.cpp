#include "service/web/Services.h"
#include "service/web/openplatform/PlatformPages.h"
#include "service/web/openplatform/PlatformState.h"
#include "service/web/openplatform/PlatformStorage.h"

namespace service {
namespace {

using base::HttpRequest;
using base::HttpResponse;
using namespace openplatform;

/// API paths that are read, with what the made-up user has.
const std::map<std::string, QJsonObject> kReadCalls{
    {"user/get_simple_userinfo", {{"nickname", "KX 用户"}}},
    {"user/check_page_fans", {{"isfans", 0}}},
    {"user/get_vip_info", {{"is_vip", 0}}},
    {"user/get_vip_rich_info", {{"is_vip", 0}}},
    {"photo/list_album", {{"albumnum", 0}}},
    {"photo/list_photo", {{"total", 0}}},
    {"friends/match_nick_tips_quiblo", {{"total", 0}}},
    {"friends/get_intimate_friends_quiblo", {{"total", 0}}},
};
constexpr std::array kPostCalls{"share/add_share",   "photo/upload_pic",   "photo/add_album",
                                "blog/add_one_blog", "shuoshuo/add_topic", "user/set_user_face",
                                "t/add_t",           "t/add_pic_t",        "social/send"};

/// One line for each field; of files only the size, of credentials nothing.
std::string describeFields(const HttpRequest& request) {
  constexpr size_t kLongestValue = 2000;
  std::string text = request.path() + '\n';
  for (const auto& [name, value] : fieldsOf(request)) {
    if (name == "access_token" || name == "accesstoken" || name == "skey") continue;
    const bool isText = value.size() <= kLongestValue && base::isUtf8(value);
    text += name + '=' + (isText ? value : std::to_string(value.size()) + " bytes") + '\n';
  }
  return text;
}

HttpResponse presence(const HttpRequest& request) {
  std::string answer;
  for (auto i = 0; i < std::ranges::count(request.target, ':'); ++i) {
    answer += "online[" + std::to_string(i % 10) + "]=0;";
  }
  return {.body = answer};
}

void addOpenEnds(Web& web, const std::shared_ptr<PlatformState>& state) {
  const auto fixed = [&](const char* path, const QJsonObject& answer) {
    web.add(path, [answer](const HttpRequest&) { return json(answer); });
  };
  fixed("/kxsarvoopen/openapi/policy_conf",
        {{"ret", 0}, {"Common_ta_enable", 1}, {"Common_frequency", 24}});
  // 0 would send every share to the web page, past the messenger.
  fixed("/cgi-bin/mwconn_share/check_app_limit.cgi", {{"ret", 0}, {"subcode", 1}});
  web.add("/getonline", presence);

  const auto kept = [&](const char* path, const QJsonObject& answer) {
    web.add(path, [state, answer](const HttpRequest& request) {
      return state->keep(describeFields(request)) ? json(answer) : HttpResponse{.status = 500};
    });
  };
  for (const char* path : {"/report/report", "/cgi-bin/appstage/mstats_report", "/code.cgi",
                           "/cgi-bin/mwconn_share/send", "/cgi-bin/mwconn_share/upload_share_image",
                           "/kxsarvoopen/upload_share_image"}) {
    kept(path, {{"ret", 0}, {"retcode", 0}});
  }
}

void addCalls(Web& web, const std::shared_ptr<PlatformState>& state) {
  web.add("/oauth2.0/grant", [state](const HttpRequest&) { return json(state->grant()); });
  web.add("/oauth2.0/m_me", state->authorised([](const HttpRequest&) {
    return HttpResponse{.body = std::string(R"(callback( {"openid":")") + kOpenId + "\"} );\n"};
  }));
  for (const auto& [path, facts] : kReadCalls) {
    web.add('/' + path, state->authorised([facts](const HttpRequest&) { return success(facts); }));
  }
  for (const std::string path : kPostCalls) {
    web.add('/' + path, state->authorised([state](const HttpRequest& request) {
      return state->keep(describeFields(request)) ? success() : HttpResponse{.status = 500};
    }));
  }
}

void describeOpenPlatform(base::Deployment& deployment, const std::string& origin) {
  deployment.setText("openplatform.url", origin);
  deployment.setText("openplatform.social", origin + "/social");
  deployment.setText("openplatform.callback-host", kCallbackHost);
}

void addOpenPlatform(Web& web) {
  const auto state = std::make_shared<PlatformState>(web.context().folder / "reports/openplatform");
  addOpenEnds(web, state);
  addCalls(web, state);
  addPages(web);
  addStorage(web, state);
}

}  // namespace

const WebService kOpenPlatform{describeOpenPlatform, addOpenPlatform};

}  // namespace service
