#include "sdk/link/request/testing/TestAccessServer.h"

#include "sdk/link/wire/ZmfCompress.h"
#include "sdk/tagged/UniAttribute.h"

using NEWZMF_PROTOCAL::ZmfBusiControl;

namespace {

constexpr int16_t kIdentityUnknown = 1053;
constexpr int16_t kKeyExpired = 1065;
constexpr uint32_t kZlib = QELXP::kIsCompressed | QELXP::kMethodZlib;

void unpackBusiness(TestAccessServer::Request& request) {
  if (request.BusiControl.CompFlag == 1) {
    QELXP::CZmfCompress::UnZip(request.BusiBuff, request.BusiBuff,
                               static_cast<uint64_t>(request.BusiControl.LenBeforeComp));
  }
}

void packBusiness(TestAccessServer::Response& response) {
  const ZmfBusiControl control{1, static_cast<int64_t>(response.BusiBuff.size()), 0, false};
  QELXP::CZmfCompress::Compress(kZlib, response.BusiBuff, response.BusiBuff, 1 << 30);
  qelgask::UniAttribute extra;
  if (!response.Extra.empty()) extra.decode(response.Extra);
  extra.put(NEWZMF_PROTOCAL::KEY_EXTRA_BUSICOMPCONTROL, control);
  response.Extra = extra.encode();
}

}  // namespace

TestAccessServer::TestAccessServer() = default;

std::string TestAccessServer::keyOf(const QelPacketHead& head) const {
  if (head.encryptType == QelEncryptTypeNone) return {};
  if (head.encryptType == QelEncryptTypeFixedKey) return fixedKey;
  const auto known = tickets.find(head.ticket);
  return known == tickets.end() ? "" : known->second;
}

bool TestAccessServer::identify(Request& request) {
  if (!request.Puv.empty()) {
    identifiedAs_ = request;
    return true;
  }
  if (!identifiedAs_ || identifiedAs_->SessionHash != request.SessionHash) return false;
  request.Puv = identifiedAs_->Puv;
  request.DeviceInfo = identifiedAs_->DeviceInfo;
  request.Token = identifiedAs_->Token;
  return true;
}

TestAccessServer::Delivery TestAccessServer::receive(const std::string& frame) {
  const auto decoded = QelPacketHead::decode(frame);
  if (!decoded) return {{}, true};
  QelPacketHead head = decoded->head;
  heads.push_back(head);
  Reply reply;
  if (head.flags & QelPacketFlag::Ping) {
    reply.flags = QelPacketFlag::Ping;
    reply.encryptType = QelEncryptTypeNone;
    return {framesOf(head, reply), false, reply.delay};
  }

  auto request = qel::ServerPackets::openRequest(*decoded, keyOf(head));
  if (!request) {
    reply.response.QelCode = kKeyExpired;
    reply.encryptType = QelEncryptTypeFixedKey;
  } else if (!identify(*request)) {
    reply.response.QelCode = kIdentityUnknown;
  } else {
    unpackBusiness(*request);
    requests.push_back(*request);
    reply.response.BusiBuff = request->BusiBuff;
    reply.flags = QelPacketFlag::SessionHash | kZlib;
    if (const auto handler = handlers_.find(request->ServiceCmd); handler != handlers_.end()) {
      handler->second(*request, reply);
    }
    if (request->BusiControl.RspCompFlag && !reply.response.BusiBuff.empty()) {
      packBusiness(reply.response);
    }
  }
  // Without a key nobody can tell the command: then the client's own word counts.
  reply.response.ServiceCmd = request            ? request->ServiceCmd
                              : requests.empty() ? ""
                                                 : requests.back().ServiceCmd;
  reply.response.Seq = static_cast<int32_t>(head.seqNo);
  if (reply.close || reply.silent) return {{}, reply.close, reply.delay};
  return {framesOf(head, reply), false, reply.delay};
}

std::vector<TestAccessServer::Frame> TestAccessServer::framesOf(const QelPacketHead& requestHead,
                                                                const Reply& reply) {
  const std::string key = keyOf(requestHead);
  QelPacketHead head = requestHead;
  head.encryptType = reply.encryptType.value_or(head.encryptType);
  head.flags = reply.flags | (reply.pieces.empty() ? 0 : QelPacketFlag::Tlv);
  const std::string& answerKey = head.encryptType == QelEncryptTypeFixedKey ? fixedKey : key;
  std::vector<Frame> frames = {{qel::ServerPackets::packResponse(head, answerKey, reply.response)}};
  for (size_t i = 0; i < reply.pieces.size(); ++i) {
    const bool isLast = i + 1 == reply.pieces.size();
    frames.push_back({qel::ServerPackets::packTlvPiece(reply.pieces[i], isLast, i % 2 == 1,
                                                       head.encryptType, answerKey),
                      true, isLast});
  }
  return frames;
}

std::string TestAccessServer::push(const std::string& command, const std::string& businessData,
                                   const std::string& ticket) const {
  Response packet;
  packet.ServiceCmd = command;
  packet.BusiBuff = businessData;
  QelPacketHead head;
  head.flags = QelPacketFlag::Push;
  head.encryptType = QelEncryptTypeB2;
  return qel::ServerPackets::packResponse(head, tickets.at(ticket), packet);
}
