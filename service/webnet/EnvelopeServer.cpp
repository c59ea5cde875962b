#include "service/webnet/EnvelopeServer.h"

#include "base/Clock.h"
#include "base/Digest.h"
#include "base/Inflate.h"
#include "base/RandomSource.h"
#include "sdk/webnet/wire/RXUtils.h"

namespace service {
namespace {

using namespace webnet;

constexpr int kUnknownToken = 700;
constexpr int kBadKey = 701;
constexpr size_t kMostTokens = 1000;
constexpr size_t kMostRequestBytes = 1 << 20;
constexpr const char* kTokenLifeMs = "86400000";
constexpr int32_t kUnknownCall = -1;

}  // namespace

base::HttpResponse EnvelopeServer::answer(const base::HttpRequest& request) {
  const std::string token = request.query("tk");
  const std::string wrapped = base::fromHex(request.query("rxkey")).value_or("");
  const std::string aesKey =
      token.empty() ? key_.decrypt(wrapped, platform::RsaPadding::oaep).value_or("") : keyOf(token);
  if (aesKey.empty()) return {.status = token.empty() ? kBadKey : kUnknownToken};
  const auto body =
      base::inflate(RXUtils::AES128Decrypt(request.body, aesKey).value_or(""), kMostRequestBytes);
  const std::vector<UniPacket> calls = UniPacket::split(body.value_or(""));
  if (calls.empty()) return {.status = 400};

  std::string responses;
  for (const UniPacket& call : calls) responses += respond(call).toData();
  base::HttpResponse response{
      200,
      {{"KX-S-ZIP", "gzip"}},
      RXUtils::AES128Encrypt(base::deflate(responses), aesKey).value_or("")};
  if (token.empty()) response.headers.insert({{"tk", newToken(aesKey)}, {"maxage", kTokenLifeMs}});
  return response;
}

std::string EnvelopeServer::keyOf(const std::string& token) {
  const std::lock_guard lock(mutex_);
  const auto found = std::ranges::find_if(tokens_, [&](auto& each) { return each.first == token; });
  return found == tokens_.end() ? "" : found->second;
}

std::string EnvelopeServer::newToken(const std::string& aesKey) {
  const std::lock_guard lock(mutex_);
  if (tokens_.size() == kMostTokens) tokens_.pop_front();
  return tokens_.emplace_back(base::toHex(base::random().bytes(16)), aesKey).first;
}

UniPacket EnvelopeServer::respond(const UniPacket& call) const {
  UniPacket response;
  response.head = call.head;
  const std::string name = call.head.sServantName + '/' + call.head.sFuncName;
  const auto route = call.getObjectAttr<NrvRouteIPListReq>("req");
  if (name == "CMD_GUID/getGuid") {
    response.putObjectAttr("rsp",
                           NrvGuidRsp{'\1' + base::random().bytes(15)});  // never begins with 0
  } else if (name == "proxyip/getIPListByRouter" && route) {
    response.putObjectAttr("rsp", routes(*route));
  } else if (name == "CMD_DOMAIN_WHITE_LIST/getDomain") {
    NrvDomainWhiteListRsp lists{.mTypeDomain = offer_.domains};
    lists.sContentMd5 = base::toHex(base::md5(toData(lists)));
    lists.iDomainTime = static_cast<int32_t>(base::clock().wallSeconds());
    response.putObjectAttr("rsp", lists);
  } else {
    response.setReturnCode(kUnknownCall);
  }
  return response;
}

NrvRouteIPListRsp EnvelopeServer::routes(const NrvRouteIPListReq& request) const {
  return {.vIPInfos = {{envelopeServerIps, offer_.envelopeServers}, {spdyProxyIps, offer_.proxies}},
          .sApn = request.sTypeName,
          .bProxy = 1,
          .sTypeName = request.sTypeName,
          .iSubType = request.iSubType,
          .sExtraInfo = request.sExtraInfo,
          .sMCCMNC = request.sMCCMNC};
}

}  // namespace service
