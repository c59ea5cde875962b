#include "service/access/testing/AccessFaults.h"

#include <arpa/inet.h>

#include <algorithm>
#include <functional>

#include "base/Executor.h"
#include "sdk/link/wire/Gask.h"
#include "sdk/link/wire/ServerPackets.h"

namespace service {
namespace {

using namespace NEWZMF_PROTOCAL;
using namespace NEWZMF_SERVICE;
using Kind = AccessFault::Kind;

constexpr size_t kMostKept = 2000;

/// "127.0.0.2:8080" as a handshake tells it.
std::string redirection(const std::string& address) {
  const size_t colon = address.find(':');
  in_addr ip{};
  inet_pton(AF_INET, address.substr(0, colon).c_str(), &ip);
  QelIpInfo target;
  target.ip = static_cast<int32_t>(ntohl(ip.s_addr));
  target.port = static_cast<int16_t>(std::stoi(address.substr(colon + 1)));
  QelCmdHandShakeRsp reply;
  reply.redirectIps = {target};
  std::string bytes;
  PackGask(reply, bytes);
  return bytes;
}

std::string damaged(std::string reply) {
  reply[reply.size() / 2] ^= 0x20;
  return reply;
}

std::string overloaded(const std::string& reply) {
  auto [head, body] = QelPacketHead::decode(reply).value();
  head.flags |= QelPacketFlag::Overload;
  const auto bodyAt = static_cast<size_t>(body.data() - reply.data());
  return head.encode(body.size()) + reply.substr(bodyAt);
}

}  // namespace

AccessFaults::AccessFaults(Cloud& cloud, AccessServer& server, AccessServer::Keys keys)
    : server_(server),
      fixedKey_(std::move(keys.fixedKey)),
      tickets_(std::move(keys.ticketSecret), std::bind_front(&Cloud::loginSeal, &cloud)) {}

void AccessFaults::clear() {
  faults_.clear();
  std::lock_guard lock(mutex_);
  requests_.clear();
}

size_t AccessFaults::count(const std::string& command) const {
  std::lock_guard lock(mutex_);
  return static_cast<size_t>(std::ranges::count_if(requests_, [&](const SeenRequest& request) {
    return request.command.find(command) != std::string::npos;
  }));
}

std::vector<SeenRequest> AccessFaults::requests() const {
  std::lock_guard lock(mutex_);
  return requests_;
}

void AccessFaults::answer(const std::shared_ptr<AccessClient>& client, std::string_view packet,
                          const Deliver& deliver) {
  const std::optional<Sent> sent = open(packet);
  const AccessFault fault = sent ? take(*sent) : AccessFault();
  const bool isDone =
      fault.kind != Kind::close && fault.kind != Kind::code && fault.kind != Kind::businessCode;
  const AccessReply reply = isDone ? server_.answer(client, packet) : AccessReply();
  if (isDone && reply.bytes.empty()) {
    if (reply.closes) deliver(reply);
    return;
  }
  switch (fault.kind) {
    case Kind::late:
      if (fault.value == 0) return deliver(reply);
      base::Executor::current()->postAfter(base::Millis(fault.value), [=] { deliver(reply); });
      return;
    case Kind::never:
      return;
    case Kind::close:
    case Kind::closeAfter:
      return deliver({.closes = true});
    case Kind::code:
      return deliver(sent->answered({.QelCode = static_cast<int16_t>(fault.value)}));
    case Kind::businessCode:
      return deliver(sent->answered({.BizCode = static_cast<int16_t>(fault.value),
                                     .BusiBuff = fault.body,
                                     .QelMsg = std::to_string(fault.value) + "|"}));
    case Kind::empty:
    case Kind::replaced:
      return deliver(sent->answered({.BusiBuff = fault.body}));
    case Kind::redirect:
      return deliver(sent->answered({.BusiBuff = redirection(fault.address)}));
    case Kind::overload:
      return deliver({overloaded(reply.bytes)});
    case Kind::damaged:
      return deliver({damaged(reply.bytes)});
    case Kind::cutOff:
      return deliver({reply.bytes.substr(0, static_cast<size_t>(fault.value)), true});
    case Kind::twice:
      deliver(reply);
      return deliver(reply);
  }
}

AccessReply AccessFaults::Sent::answered(ZmfDownstream body) const {
  QelPacketHead reply = head;
  reply.flags = head.flags & QelPacketFlag::Ping ? QelPacketFlag::Ping : QelPacketFlag::SessionHash;
  body.Seq = request.Seq;
  body.ServiceCmd = request.ServiceCmd;
  return {qel::ServerPackets::packResponse(reply, key, body)};
}

std::optional<AccessFaults::Sent> AccessFaults::open(std::string_view packet) const {
  const auto decoded = QelPacketHead::decode(packet);
  if (!decoded) return std::nullopt;
  const QelPacketHead& head = decoded->head;
  const bool hasTicket =
      head.encryptType == QelEncryptTypeB2 || head.encryptType == QelEncryptTypeST;
  const std::string key = hasTicket ? tickets_.key(head.ticket) : fixedKey_;
  if (head.flags & QelPacketFlag::Ping) return Sent{head, key, {.ServiceCmd = "ping"}};
  auto request = qel::ServerPackets::openRequest(*decoded, key);
  if (!request) return std::nullopt;
  return Sent{head, key, std::move(*request)};
}

AccessFault AccessFaults::take(const Sent& sent) {
  const ZmfUpstream& request = sent.request;
  const auto holder = tickets_.open(TicketKind::b2, sent.head.ticket);
  {
    std::lock_guard lock(mutex_);
    if (requests_.size() >= kMostKept) requests_.erase(requests_.begin(), requests_.begin() + 1000);
    requests_.push_back({request.ServiceCmd, holder ? holder->user : 0, request.BusiBuff});
  }
  const auto isMeant = [&](const AccessFault& fault) {
    return request.ServiceCmd.find(fault.command) != std::string::npos;
  };
  return faults_.take(isMeant).value_or(AccessFault());
}

}  // namespace service
