#include "sdk/chatapp/analytics/YELKGX.h"

#include "base/Process.h"
#include "platform/events/Application.h"
#include "platform/foundation/NotificationCenter.h"
#include "sdk/chatapp/analytics/Log.h"
#include "sdk/chatapp/analytics/YELKGXO.h"

namespace {

struct Bridge {
  Bridge() {
    observer.observe(platform::kApplicationDidEnterBackground, [this](const auto&) {
      yelk::debug("onBackground appkey :" + appkey);
      YELKGXO::trackCustomKeyValueEvent("onBackground_GX", std::nullopt,
                                        {.appkey = appkey, .isRealTime = true});
    });
  }

  QString appkey;
  platform::Observer observer;
};

}  // namespace

QString YELKGX::ConvertGXappkey(const QString& appId) {
  if (appId.isNull()) {
    yelk::warn("[WARN]appkey is nil");
    return {};
  }
  const QString appkey = "GXSDK" + appId;
  yelk::debug("GXappkey:" + appkey);
  return appkey;
}

void YELKGX::startWithAppkey(const QString& appId) {
  const QString appkey = base::shared<Bridge>()->appkey = ConvertGXappkey(appId);
  yelk::debug("YELKGX appkey :" + appkey);
  YELKGXO::startWithAppkey(appkey);
}
