#include "app/features/settings/pages/ActivityWebViewController.h"

#include "app/services/account/ZVConfigManager.h"
#include "app/services/account/ZVUserManager.h"
#include "app/services/notices/ZVActivityManager.h"

using platform::Url;

namespace {

Url getActivityURL() {
  const ZVConfigManager& config = *ZVConfigManager::sharedInstance();
  const QString unsignedUrl = config.activity_url_no_pxsign();
  return ZVUserManager::webURLByAppendingUserState(unsignedUrl.isEmpty() ? config.activityUrl()
                                                                         : unsignedUrl);
}

}  // namespace

ActivityWebViewController::ActivityWebViewController() {
  defaultTitle = "活动";
}

void ActivityWebViewController::viewDidLoad() {
  setLoadedURL(getActivityURL());
  WebViewController::viewDidLoad();
  observer_.observe(kTopActivityDidRefreshNotification, [this](const platform::Notification&) {
    const Url url = getActivityURL();
    if (url.text() != loadedURL().text()) reloadURL(url);
  });
}

bool ActivityWebViewController::shouldStartLoad(desk::WebView& view, const QString& url,
                                                desk::WebNavigation kind) {
  if (url.startsWith("http")) return WebViewController::shouldStartLoad(view, url, kind);
  // A web page must not make the desktop open, and so run, a local file.
  if (!url.startsWith("file:", Qt::CaseInsensitive)) openURL(Url(url));
  return false;
}

void ActivityWebViewController::didFinishLoad(desk::WebView& view) {
  WebViewController::didFinishLoad(view);
  ZVActivityManager::sharedManager()->viewedTopActivity();
}
