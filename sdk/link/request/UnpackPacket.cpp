#include "sdk/link/request/UnpackPacket.h"

#include "sdk/link/config/ConfigManager.h"
#include "sdk/link/core/QelContext.h"
#include "sdk/link/core/QelLogin.h"
#include "sdk/link/core/QelSessions.h"
#include "sdk/link/request/QelRequest.h"
#include "sdk/link/request/QelRequestManager.h"

namespace {

/// A response comes under the key that its request went out with, even when the login has a new one
/// by now.
std::optional<QelPacketKeys> keysFor(const QelData& data, const QelContext* context) {
  const std::shared_ptr<QelLogin> login = context ? context->login() : nullptr;
  if (!login) return std::nullopt;
  const auto request =
      context->requestManager ? context->requestManager->findRequestBySeqNo(data.seqNo) : nullptr;
  const auto key = [&](std::string QelRequestPacker::*sentWith, QelLoginInfoType current) {
    const std::string sent = request ? *request->packer.*sentWith : "";
    return sent.empty() ? login->getLoginInfoByType(current) : sent;
  };
  return QelPacketKeys{
      key(&QelRequestPacker::b2Key, QelLoginInfoType::B2Key),
      key(&QelRequestPacker::stKey, QelLoginInfoType::StKey),
      context->configManager ? context->configManager->deployment.bytes("access.key") : ""};
}

}  // namespace

std::unique_ptr<NEWZMF_PROTOCAL::ZmfDownstream> unpackPacket(const QelData& data,
                                                             QelContext* context,
                                                             QelPacketWrapper& wrapper) {
  const auto keys = keysFor(data, context);
  if (!keys || !context->sessionManager) return nullptr;
  auto response = QelPacketUtil::qel_unpack(data.data, *keys, wrapper);
  context->sessionManager->notifyOverload(wrapper.flags & QelPacketFlag::Overload);
  return response;
}

std::string unpackTlv(const QelData& data, QelContext* context, const QelPacketWrapper& wrapper) {
  const auto keys = keysFor(data, context);
  int error = 0;
  return keys ? QelPacketUtil::qel_unpack_tlv(data.data, wrapper, *keys, error) : "";
}
