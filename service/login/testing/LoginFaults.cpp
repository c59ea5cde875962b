#include "service/login/testing/LoginFaults.h"

namespace service {
namespace {

/// The records with which a client is told to go without the key exchange.
QByteArray keyExchangeWaiver() {
  TlvList records;
  records.addBytes(0x172, AuthexRandStr(kAuthexKeySize));
  return Fields::write(records);
}

QByteArray stepReply(const RequestFrame& frame, const LoginFault& fault) {
  LoginRequestBody request;
  Fields::read(frame.body, request);
  LoginReplyBody reply{request.wSubCmd, fault.replyCode, {}};
  if (!fault.content.isEmpty()) Fields::read(fault.content, reply.tlvs);
  if (fault.replyCode == TransportReply::kEcdhDisabled) {
    reply.tlvs.addBytes(0x161, keyExchangeWaiver());
  }
  reply.tlvs.add<AuthexTlv_0x508>();  // without it, clients ask for a notice first
  return Fields::write(reply);
}

}  // namespace

LoginReply LoginFaults::answer(std::string_view bytes) {
  QByteArray shareKey;
  const auto frame = RequestFrame::open(bytesOf(bytes), [&](const QByteArray& clientKey) {
    return shareKey = AuthexMd5HashBuffer(
               bytesOf(keys_.exchange.agreeWithPoint(viewOf(clientKey)).value_or("")));
  });
  TransportRequest carried;
  const bool isCarried =
      frame && frame->head.wCommand == kTransportCommand && Fields::read(frame->body, carried);
  const auto isMeant = [&](const LoginFault&) { return frame && carried.role != role::report; };
  const LoginFault fault = take(isMeant).value_or(LoginFault());
  if (fault.kind == LoginFault::silent) return {};
  if (fault.kind == LoginFault::close) return {.closes = true};
  if (fault.kind == LoginFault::code) {
    const QByteArray body = isCarried ? channelReply(carried, fault) : stepReply(*frame, fault);
    const QByteArray key = frame->usesSharedKey() ? shareKey : frame->randomKey;
    return {ReplyFrame::seal(frame->head, body, key).toStdString()};
  }
  std::string reply = server_.answer(bytes);
  if (reply.empty()) return {.closes = true};
  if (fault.kind == LoginFault::damaged) reply[reply.size() - 2] ^= 1;
  return {reply};
}

QByteArray LoginFaults::channelReply(const TransportRequest& request,
                                     const LoginFault& fault) const {
  if (fault.replyCode == TransportReply::kEcdhDisabled) {
    return Fields::write(TransportReply{fault.replyCode, request.type, keyExchangeWaiver()});
  }
  if (fault.content.isEmpty()) return Fields::write(TransportReply{fault.replyCode, {}, {}});
  const QByteArray key = bytesOf(tickets_.key(viewOf(request.ticket)));
  const bool hasTicket = request.type == transportUnderTicket;
  return Fields::write(TransportReply{
      0, request.type, hasTicket ? AuthexUlvoEncrypt(fault.content, key) : fault.content});
}

}  // namespace service
