#include "sdk/transfer/upload/xpRESTfulSDK.h"

#include "sdk/transfer/upload/BlockDigests.h"
#include "sdk/transfer/upload/xpRESTfulSDKPrv.h"

void xpRESTfulSDK::init(Client client, std::shared_ptr<xpRESTfulDelegate> delegate) {
  xpRESTfulSDKPrv::shared()->init(std::move(client), std::move(delegate));
}
void xpRESTfulSDK::setHosts(std::string uploadHost, std::string reportHost) {
  xpRESTfulSDKPrv::shared()->setHosts(std::move(uploadHost), std::move(reportHost));
}
std::vector<std::string> xpRESTfulSDK::calcSHA(const std::string& descriptor) {
  const auto delegate = xpRESTfulSDKPrv::shared()->delegate();
  if (!delegate) return {};
  return blockDigests(*delegate, descriptor);
}
std::string xpRESTfulSDK::createXpUploadTask(const xpUploadOrder& order) {
  return xpRESTfulSDKPrv::shared()->createXpUploadTask(order);
}
void xpRESTfulSDK::startTask(const std::string& taskID) {
  xpRESTfulSDKPrv::shared()->startTask(taskID);
}
void xpRESTfulSDK::stopTask(const std::string& taskID) {
  xpRESTfulSDKPrv::shared()->stopTask(taskID);
}
void xpRESTfulSDK::setIPConfig(const std::string& optimumIP, const std::string& backupIP) {
  xpRESTfulSDKPrv::shared()->setIPConfig(optimumIP, backupIP);
}
void xpRESTfulSDK::setNetType(uploadNetType type) {
  xpRESTfulSDKPrv::shared()->setNetType(type);
}
