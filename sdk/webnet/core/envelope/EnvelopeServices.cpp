#include "sdk/webnet/core/envelope/EnvelopeServices.h"

#include "base/Process.h"
#include "platform/foundation/text/Dates.h"
#include "sdk/webnet/core/device/GaskBrowserInfo.h"
#include "sdk/webnet/core/device/NrvGlobalConfig.h"
#include "sdk/webnet/core/device/RXInfo.h"
#include "sdk/webnet/core/envelope/NRVIpListManager.h"
#include "sdk/webnet/core/envelope/RXGaskTransfer.h"
#include "sdk/webnet/core/envelope/RXWhiteList.h"
#include "sdk/webnet/wire/RXUtils.h"

namespace webnet {
namespace {

template <class Request, class Response>
void invoke(const char* servant, const char* function, const Request& request,
            void (*save)(const Response&, int returnCode),
            EnvelopeCompletion<Response> completion) {
  UniPacket packet;
  packet.head = {.iRequestId = static_cast<int32_t>(base::clock().wallSeconds() -
                                                    platform::kReferenceDateMs / 1000),
                 .sServantName = servant,
                 .sFuncName = function};
  packet.putObjectAttr("req", request);
  RXGaskTransfer::sendUniPackets({packet}, [=](const std::vector<UniPacket>& all, const auto&) {
    const auto response = all.empty() ? std::nullopt : all.front().getObjectAttr<Response>("rsp");
    const int returnCode = response ? all.front().returnCode() : 0;
    if (response) save(*response, returnCode);
    if (completion) completion(response, returnCode);
  });
}

NrvUserBase commonUserBase() {
  const auto& network = base::shared<HttpRequestManager>();
  NrvUserBase user{.sIMEI = RXInfo::getDeviceIdSafety().toStdString(),
                   .sGUID = base::shared<GaskBrowserInfo>()->guidData().toStdString(),
                   .sLC = setting("client-code").toStdString(),
                   .sChannel = "50001",
                   .iMCC = static_cast<int16_t>(network->mccCode()),
                   .iMNC = static_cast<int16_t>(network->mncCode()),
                   .sAPN = network->apnImpGetApnString(),
                   .sMac = RXUtils::des(RXInfo::getMacAddress().toStdString(),
                                        setting("address-key").toStdString()),
                   .sVenderId = RXInfo::getNrvVendorIdSafety().toStdString(),
                   .sAdId = RXInfo::IDFA().toStdString()};
  auto& wifiAddr = base::shared<NrvGlobalConfig>()->wifiAddr;
  if (const int64_t now = RXInfo::getWifiAddress()) wifiAddr = now;
  if (wifiAddr != 0) user.vWifiMacs = {wifiAddr.load()};
  return user;
}

void saveGuidData(const NrvGuidRsp& response, int returnCode) {
  std::string guid = response.vGuid.value_or(Bytes());
  if (guid.size() == 2 * GaskBrowserInfo::kGuidSize) guid = base::fromHex(guid).value_or("");
  if (returnCode != 0 || guid.size() != GaskBrowserInfo::kGuidSize) return;
  const auto& info = base::shared<GaskBrowserInfo>();
  info->setGuid(QByteArray::fromStdString(guid));
  info->saveToFile();
}

void saveIpList(const NrvRouteIPListRsp& response, int) {
  const int64_t wifiAddr = base::shared<NrvGlobalConfig>()->wifiAddr;
  const int64_t network = response.sApn == "wifi"
                              ? base::toNumber<int64_t>(response.sExtraInfo).value_or(wifiAddr)
                              : response.iSubType;
  const auto& lists = base::shared<NRVIpListManager>();
  for (const NrvJoinIPInfo& list : response.vIPInfos) lists->saveIpLists(list, network);
  lists->setSpdyProxyMode(response.bProxy);
  NRVIpListManager::tellProxy();
}

void saveDomainWhiteList(const NrvDomainWhiteListRsp& response, int) {
  static const std::map<int32_t, RXWhiteList RXWhiteListUtils::*> lists{
      {directDomains, &RXWhiteListUtils::rxProxyWhiteList},
      {forceProxyDomains, &RXWhiteListUtils::forceProxyWhiteList},
      {reportDomains, &RXWhiteListUtils::reportWhiteList}};
  auto sent = response.mTypeDomain.value_or(decltype(response.mTypeDomain)::value_type());
  for (const auto& [type, list] : lists) {
    QStringList patterns;
    for (const std::string& pattern : sent[type]) patterns << QString::fromStdString(pattern);
    if (!patterns.isEmpty()) (*base::shared<RXWhiteListUtils>().*list).setWhiteList(patterns, true);
  }
  const auto& info = base::shared<GaskBrowserInfo>();
  info->setListVersion({response.iDomainTime, QString::fromStdString(response.sContentMd5)});
  info->saveToFile();
}

}  // namespace

void NrvGuidService::getGuidWithTrigeredType(int64_t trigger,
                                             EnvelopeCompletion<NrvGuidRsp> completion) {
  const NrvGuidReq request{.sVenderId = RXInfo::getNrvVendorIdSafety().toStdString(),
                           .sAdId = RXInfo::IDFA().toStdString(),
                           .eRequestTriggeredType = trigger};
  invoke("CMD_GUID", "getGuid", request, saveGuidData, std::move(completion));
}

void NrvRouteIpListService::getRouteIpList(EnvelopeCompletion<NrvRouteIPListRsp> completion) {
  const auto& network = base::shared<HttpRequestManager>();
  NrvRouteIPListReq request{commonUserBase(), {1, 3, 7, 9, 10, 11}, "unknown"};
  if (network->getApnType() == ApnType::wifi) {
    request.sTypeName = "wifi";
    request.sExtraInfo = std::to_string(base::shared<NrvGlobalConfig>()->wifiAddr);
  } else if (network->getApnType() != ApnType::none) {
    request.sTypeName = "mobile";
    request.iSubType = network->apnSubtype();
    request.sExtraInfo = network->apnImpGetApnString();
    request.sMCCMNC = network->mccmncStr().toStdString();
  }
  invoke("proxyip", "getIPListByRouter", request, saveIpList, std::move(completion));
}

void NrvDomainWhiteListService::getDomainWhiteList(
    EnvelopeCompletion<NrvDomainWhiteListRsp> completion) {
  const auto& info = base::shared<GaskBrowserInfo>();
  const GaskBrowserInfo::ListVersion held = info->listVersion();
  const NrvDomainWhiteListReq request{
      .iDomainTime = static_cast<int32_t>(held.timestamp),
      .sGUID = info->isGuidValid() ? info->hexGuidString().toStdString() : "",
      .sPuv2ExInfo = RXInfo::PUVForV23().toStdString(),
      .sContentMd5 = held.contentMd5.toStdString()};
  invoke("CMD_DOMAIN_WHITE_LIST", "getDomain", request, saveDomainWhiteList, std::move(completion));
}

}  // namespace webnet
