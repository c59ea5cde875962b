#include "app/services/account/GabbloProfile.h"

#include "app/common/text/ZelvarErrorMessage.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/records/Json.h"
#include "platform/foundation/text/Url.h"
#include "platform/net/HttpClient.h"

namespace account {
namespace {

using platform::deploymentText;
using platform::Error;

constexpr int64_t kLargestAnswer = 1 << 20;

void getJson(const QString& path, const QList<std::pair<QString, QString>>& query,
             const ProfileHandler& handler) {
  QStringList pairs;
  for (const auto& [key, value] : query) pairs << key + '=' + platform::percentEncoded(value);
  const auto parse = [handler](const platform::HttpResponse& response, const Error& error) {
    if (error) return handler({}, error);
    const QVariantMap answer = platform::jsonObject(response.body).toVariantMap();
    handler(answer, answer.isEmpty() ? cloudErrorWithCodeDesc(-1, "the answer is no JSON object")
                                     : Error());
  };
  platform::HttpClient().fetch({.url = deploymentText("chat.url") + path + '?' + pairs.join('&')},
                               parse, platform::Queue::main(), kLargestAnswer);
}

}  // namespace

void fetchGabbloProfile(const QString& openId, const QString& refreshToken,
                        ProfileHandler handler) {
  getJson("/sns/oauth2/refresh_token",
          {{"appid", deploymentText("chat.appid")},
           {"grant_type", "refresh_token"},
           {"refresh_token", refreshToken}},
          [openId, handler = std::move(handler)](const QVariantMap& answer, const Error& error) {
            if (error) return handler({}, error);
            const QString token = answer.value("access_token").toString();
            if (token.isEmpty()) {
              return handler({}, cloudErrorWithCodeDesc(-1, "读取access_token失败"));
            }
            getJson("/sns/userinfo", {{"access_token", token}, {"openid", openId}}, handler);
          });
}

}  // namespace account
