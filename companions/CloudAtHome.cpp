#include "companions/CloudAtHome.h"

#include "platform/foundation/Deployment.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/net/HttpClient.h"

namespace companions {

void askCloudAtHome(const QByteArray& what, std::function<void(const QByteArray&)> done) {
  const auto setting = [](const char* name) {
    return QByteArray::fromStdString(platform::deployment()->text(name));
  };
  platform::HttpClient().fetch(
      {.method = "POST", .url = setting("control.url") + what + "?user=" + setting("home.user")},
      [done](const platform::HttpResponse& response, const platform::Error& error) {
        done(!error && response.status == 200 ? response.body : QByteArray());
      },
      platform::Queue::main());
}

QString signInQuestion() {
  return "允许该应用使用示例帐号 " + platform::deploymentText("home.user") +
         " 登录\n自己注册的帐号请从 其它登录方式 登录";
}

}  // namespace companions
