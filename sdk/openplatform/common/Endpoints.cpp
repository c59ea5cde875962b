#include "sdk/openplatform/common/Endpoints.h"

#include "platform/foundation/Deployment.h"
#include "platform/net/TrustedUrl.h"

namespace openplatform {
namespace {

/// In the order of Service.
constexpr std::array kServiceNames{"api",    "graph",      "login",    "policy", "share",
                                   "widget", "mobile-web", "presence", "report", "social"};

QString setting(const std::string& name) {
  return platform::deploymentText("openplatform." + name);
}

}  // namespace

QString address(Service service, const QString& path) {
  QString origin = setting(kServiceNames.at(static_cast<size_t>(service)));
  if (origin.isEmpty()) origin = setting("url");
  if (origin.isEmpty()) return {};
  return secureAddress(origin.section("://", -1) + path);
}

QString secureAddress(const QString& withoutScheme) {
  const QString plain = "http://" + withoutScheme;
  return platform::isTrustedUrl(plain) ? plain : "https://" + withoutScheme;
}

QString callbackHost() {
  return setting("callback-host");
}

QString ownScheme(const QString& appId) {
  return "marvane" + appId;
}

}  // namespace openplatform
