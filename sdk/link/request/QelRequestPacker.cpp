#include "sdk/link/request/QelRequestPacker.h"

#include "sdk/link/config/ConfigManager.h"
#include "sdk/link/core/QelContext.h"
#include "sdk/link/core/QelDataSource.h"
#include "sdk/link/core/QelLogin.h"
#include "sdk/link/core/Util.h"
#include "sdk/link/request/QelRequest.h"
#include "sdk/link/wire/QelLog.h"
#include "sdk/link/wire/QelPacketUtil.h"
#include "sdk/link/wire/ZmfCompress.h"

namespace {

constexpr size_t kKeySize = 16;

}  // namespace

QelRequestPacker::QelRequestPacker(QelRequest& request, QelContext* context)
    : request_(request), context_(context) {}

bool QelRequestPacker::pack() {
  if (!context_ || !context_->configManager || !context_->dataSource) return false;
  const AppInfo& app = context_->configManager->appInfo;
  const QelDataSource& phone = *context_->dataSource;

  qelDebug()("packing %s, seqNo:%ld, busiData.size:%zu, wid=[%ld],uid=[%s]",
             request_.command.c_str(), request_.seqNo, request_.busiData.size(), request_.wid,
             request_.uid.c_str());
  upstream_.Seq = static_cast<int32_t>(request_.seqNo);
  upstream_.ServiceCmd = request_.command;
  upstream_.Appid = app.appId;
  upstream_.Puv = app.puv;
  upstream_.DeviceInfo =
      app.deviceInfo.empty() ? "" : app.deviceInfo + "&network=" + phone.getNetworkType();
  upstream_.Ua = {static_cast<int8_t>(phone.getPlatform()), app.appVersion, app.channel};
  if (request_.retryInfo) upstream_.Retry = *request_.retryInfo;
  packBusinessData();
  packLogin();
  upstream_.Extra = request_.extraAttr.encode();
  return true;
}

void QelRequestPacker::packBusinessData() {
  const std::string& data = request_.busiData;
  if (request_.compressRequest && !data.empty()) {
    const int result = QELXP::CZmfCompressCli::Compress(QELXP::kMayCompress | QELXP::kMethodZlib,
                                                        data, upstream_.BusiBuff, 2 * data.size());
    if (result != 0) {  // a few bytes only grow
      qelError()("Compress = %d, origin length = %zu, compress length = %zu", result, data.size(),
                 2 * data.size());
      request_.compressRequest = false;
    }
  }
  if (!request_.compressRequest || data.empty()) upstream_.BusiBuff = data;
  if (request_.compressRequest || request_.acceptCompressedResponse) {
    upstream_.BusiControl = {request_.compressRequest, static_cast<int64_t>(data.size()),
                             request_.acceptCompressedResponse, false};
  }
}

void QelRequestPacker::packLogin() {
  const std::shared_ptr<QelLogin> login = context_->login();
  if (!login) return;
  bool hasToken = true;
  if (presetToken.Type != 0) {
    upstream_.Token = presetToken;
  } else {
    hasToken = login->getZmfTokenInfo(upstream_.Token);
    if (!hasToken) qelInfo()("getZmfTokenInfo()==false, loginType:%s", ToString(login->loginType));
  }
  const AppInfo& app = context_->configManager->appInfo;
  const bool canBeRemembered = hasToken && !app.puv.empty() && !app.deviceInfo.empty();
  sessionHash_ =
      canBeRemembered ? SuperFastHash(upstream_.Token.Token + app.puv + app.deviceInfo) : 0;
  upstream_.SessionHash = sessionHash_;
  const bool isOwn = request_.hasOwnTicket();
  upstream_.Wid = isOwn ? request_.wid : Util::str2Int(login->getUin());
  const std::string uid = isOwn ? request_.uid : login->getUid();
  const bool isAnonymous = login->loginType == QelLoginType::Anonymous;
  upstream_.Uid = isAnonymous ? "" : uid;
  upstream_.AnonymousUid = isAnonymous ? uid : "";
}

bool QelRequestPacker::ticketAndKey(std::string& ticket, std::string& key) {
  switch (request_.encryptType) {
    case QelEncryptTypeNone:
      return true;
    case QelEncryptTypeST: {
      const std::shared_ptr<QelLogin> login = context_->login();
      if (!login) return false;
      // The login SDK may replace the pair between the two reads.
      do {
        ticket = login->getLoginInfoByType(QelLoginInfoType::St);
        key = stKey = login->getLoginInfoByType(QelLoginInfoType::StKey).substr(0, kKeySize);
      } while (ticket != login->getLoginInfoByType(QelLoginInfoType::St));
      break;
    }
    case QelEncryptTypeB2:
      ticket = b2;
      key = b2Key;
      if (ticket.empty()) {
        qelError()("b2 is empty while encryptType == QelEncryptTypeB2");
        return false;
      }
      break;
    default:
      key = context_->configManager->deployment.bytes("access.key");
  }
  if (key.size() == kKeySize) return true;
  qelError()("key size(%zu) is error, encryptType:%d", key.size(), request_.encryptType);
  return false;
}

QelDataPtr QelRequestPacker::generateRequestData(bool useSessionHash, bool sessionAllowsHash,
                                                 uint32_t& rememberedHash) {
  const bool mayAbbreviate = useSessionHash && sessionAllowsHash && sessionHash_ != 0;
  const bool isKnown = mayAbbreviate && rememberedHash == sessionHash_ && !keepIdentifier_;
  if (useSessionHash && sessionAllowsHash) rememberedHash = sessionHash_;
  if (!isKnown) return buildFrame();

  qelDebug()("sessionid is same, clear identifier!");
  // The server takes these from the session. Another session may still need them.
  std::string puv;
  std::string deviceInfo;
  std::string token;
  const auto exchange = [&] {
    upstream_.Puv.swap(puv);
    upstream_.DeviceInfo.swap(deviceInfo);
    upstream_.Token.Token.swap(token);
  };
  exchange();
  QelDataPtr frame = buildFrame();
  exchange();
  return frame;
}

QelDataPtr QelRequestPacker::buildFrame() {
  QelPacketHead head;
  std::string key;
  if (!ticketAndKey(head.ticket, key)) return nullptr;
  head.encryptType = request_.encryptType;
  head.flags = request_.packetFlags;
  head.appid = static_cast<uint32_t>(upstream_.Appid);
  head.wid = static_cast<uint64_t>(upstream_.Wid);
  head.seqNo = static_cast<uint32_t>(request_.seqNo);

  const auto frame = std::make_shared<QelData>();
  frame->data = QelPacketUtil::qel_pack(head, key, upstream_);
  if (frame->data.empty()) return nullptr;
  frame->dataLen = static_cast<uint32_t>(frame->data.size());
  frame->seqNo = request_.seqNo;
  frameSize_ = frame->data.size();
  return frame;
}
