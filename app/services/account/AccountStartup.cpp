#include "app/services/account/AccountStartup.h"

#include "app/common/device/CloudDeviceManager.h"
#include "app/common/device/ZVUtil.h"
#include "app/services/account/ZVConfigManager.h"
#include "app/services/account/ZelvarContext.h"
#include "base/Process.h"
#include "platform/foundation/Deployment.h"
#include "platform/net/HttpGateway.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/link/facade/NewQelSdkHelper.h"

namespace account {

void startCloudAccess() {
  const auto& link = NewQelSdkHelper::sharedInstance();
  // It has to be made on main, and the context asks it from any thread.
  CloudDeviceManager::sharedManager();
  link->setAppInfo({.appId = platform::deployment()->number("access.appid"),
                    .appName = "ZV",
                    .puv = ZVUtil::getPUV(),
                    .releaseVersion = "IOS_" + CloudDeviceManager::appPuvVersion(),
                    .deviceInfo = ZVUtil::getDeviceInfo(),
                    .appType = 1});
  for (const QString& domain : ZVConfigManager::webKeyDomains()) link->addSKeyDomain(domain);
  platform::HttpGateway::setLogin(ZVConfigManager::webTicketFor);
  base::shared<ZelvarSDK>()->setContext(ZelvarContext::sharedInstance());
}

}  // namespace account
