#include "sdk/login/engine/AuthexTransport.h"

#include "base/Process.h"
#include "sdk/login/store/device/AuthexPlatformInfo.h"
#include "sdk/login/store/log/AuthexLog.h"

namespace {

constexpr uint16_t kUsualPort = 8080;
constexpr qsizetype kLargestBlock = 32'000;
constexpr qsizetype kLargestBodyWithKeyBlock = 10'240;
/// What the cipher adds at least.
constexpr qsizetype kCipherOverhead = 10;

uint16_t channelPort() {
  const uint16_t port = base::shared<LoginDeployment>()->text("login.channel.port").toUShort();
  return port ? port : kUsualPort;
}

}  // namespace

AuthexTransport::Result AuthexTransport::sendToAuthexTran(const Request& request) {
  const QByteArray frame = frameOf(request);
  if (frame.isNull()) return notBuilt;
  if (!connectToRemortServer()) {
    authexWarn("Not connect yet");
    return noConnection;
  }
  cReplyCode_ = 0;
  connection_->send(frame);
  return sent;
}

void AuthexTransport::resetTransport() {
  if (const auto connection = std::exchange(connection_, nullptr)) connection->disconnect();
  cReplyCode_ = 0;
  AuthexPlatformInfo::shared()->stServerinfo.resetTryOrder();
}

bool AuthexTransport::connectToRemortServer() {
  if (!connection_) connection_ = std::make_shared<FrameConnection>(weak_from_this());
  if (connection_->isConnected()) return true;
  RemortServerList& servers = AuthexPlatformInfo::shared()->stServerinfo;
  auto server = servers.getRemortHost();
  if (!server) return false;
  if (servers.wNetworkType() == LoginTransport::bin) server->port = channelPort();
  return connection_->connect(*server);
}

QByteArray AuthexTransport::innerBlock(const Request& request) const {
  const AuthexPlatformInfo& platform = *AuthexPlatformInfo::shared();
  const bool hasTicket = request.st.has_value();
  if (request.type != (hasTicket ? transportStructuredUnderTicket : transportStructured)) {
    return Fields::write(uint32_t{request.serverTime}) + request.data;
  }
  return StructuredBlock{.serverTime = request.serverTime,
                         .uin = hasTicket ? request.uin : 0,
                         .clientVersion = platform.dwMyVer,
                         .appid = request.appid,
                         .a2 = hasTicket ? request.a2 : QByteArray(),
                         .role = request.role,
                         .guid = platform.guid(),
                         .data = request.data}
      .bytes();
}

QByteArray AuthexTransport::frameOf(const Request& request) {
  TransportRequest body{request.type, request.appid, request.role, {}, {}, innerBlock(request)};
  if (request.st) {
    A1_Key_ = request.st->sigKey.leftJustified(kAuthexKeySize, '\0', true);
    body.ticket = request.st->sig;
    body.inner = AuthexUlvoEncrypt(body.inner, A1_Key_);
  }
  if (request.isECDH && !isEcdhEnable_) {
    body.extension = Fields::write(uint16_t{1}, uint16_t{kEcdhBackTag}, ecdhBackSig_);
  }

  RequestFrame frame;
  frame.head = {.wCommand = kTransportCommand, .dwUin = request.uin, .dwClientType = 1};
  frame.randomKey = sKey_ = AuthexRandStr(kAuthexKeySize);
  frame.body = Fields::write(body);
  if (frame.body.size() + kCipherOverhead >
      (request.isECDH ? kLargestBodyWithKeyBlock : kLargestBlock)) {
    authexError("PROTOCOL_TOO_LARGE_PKG");
    return {};
  }
  if (!request.isECDH) return frame.seal({});

  const auto keys = AuthexPlatformInfo::shared()->ecdhKeys();
  if (!keys) return {};
  frame.head.cCmdVer = AuthexPkgHead::transportWithKeyBlock;
  frame.keyType = isEcdhEnable_ ? RequestFrame::sharedKey : RequestFrame::transportFallback;
  frame.publicKey = keys->ecdhCliPubKey;
  return frame.seal(keys->ecdhShareKey);
}

void AuthexTransport::didReceiveFrame(const std::optional<QByteArray>& rest, qsizetype /*size*/) {
  const auto delegate = delegate_.lock();
  if (!delegate) return;
  const auto reply = rest ? openReply(*rest) : std::nullopt;
  if (!reply) return delegate->tranSelfFailed(refused, "rsp pkg error");
  if (reply->cReplyCode == 0) return delegate->tranSelfSuccess(reply->payload);
  if (reply->cReplyCode == TransportReply::kEcdhDisabled) {
    return fallBack(*delegate, reply->payload);
  }
  delegate->tranSelfFailed(refused, {});
}

std::optional<TransportReply> AuthexTransport::openReply(const QByteArray& rest) {
  const auto keys = AuthexPlatformInfo::shared()->ecdhKeys();
  const auto body =
      ReplyFrame::openRest(rest, {sKey_, keys ? keys->ecdhShareKey : QByteArray()}, kLargestBlock);
  TransportReply reply;
  const bool isWhole = body && Fields::read(*body, reply);
  cReplyCode_ = reply.cReplyCode;
  if (!isWhole) return std::nullopt;
  if (!reply.isUnderTicket()) return reply;
  const auto payload = AuthexUlvoDecrypt(reply.payload, A1_Key_);
  if (!payload) {
    authexError("Tran Decrypt error");
    return std::nullopt;
  }
  reply.payload = *payload;
  return reply;
}

void AuthexTransport::fallBack(Delegate& delegate, const QByteArray& payload) {
  authexInfo("ecdh disabled");
  QMap<int, QByteArray> items;
  Fields::read(payload, field::items<uint16_t>(items));  // What precedes a damaged item counts.
  ecdhBackSig_ = items.value(kEcdhBackTag, ecdhBackSig_);
  isEcdhEnable_ = false;
  delegate.tranSelfFailed(TransportReply::kEcdhDisabled, {});
  isEcdhEnable_ = true;
}

void AuthexTransport::didLoseConnection(const platform::Error& error) {
  authexWarn("tran connection lost: %@ %d", error.domain, error.code);
  if (const auto delegate = delegate_.lock()) delegate->tranSelfFailed(connectionLost, {});
}
