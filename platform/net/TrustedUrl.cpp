#include "platform/net/TrustedUrl.h"

#include "platform/foundation/Deployment.h"

namespace platform {

bool isTrustedUrl(const QString& url) {
  if (url.startsWith(u"https://")) return true;
  const QString home = deploymentText("web.origin");
  return home.startsWith(u"http://127.0.0.1:") && url.startsWith(home + '/');
}

}  // namespace platform
