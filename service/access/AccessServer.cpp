#include "service/access/AccessServer.h"

#include <algorithm>
#include <iterator>
#include <ranges>
#include <set>

#include "base/Digest.h"
#include "base/Files.h"
#include "base/Inflate.h"
#include "base/Log.h"
#include "base/RandomSource.h"
#include "base/Text.h"
#include "platform/ciphers/EcKeyPair.h"
#include "sdk/link/wire/Gask.h"
#include "sdk/link/wire/ServerPackets.h"
#include "sdk/link/wire/ZmfCompress.h"
#include "sdk/runtime/Tea.h"

namespace service {
namespace {

using namespace NEWZMF_PROTOCAL;
using namespace NEWZMF_SERVICE;
using namespace std::chrono_literals;

/// Codes of the server that the client acts upon.
namespace code {
constexpr int16_t kUnknownCommand = 1001;
constexpr int16_t kNotKept = 1002;
constexpr int16_t kIdentifyAgain = 1053;
constexpr int16_t kTicketExpired = 1065;
constexpr int16_t kSignInAgain = 1903;
constexpr int16_t kTokenExpired = 1950;
}  // namespace code

/// How a login proves itself in its packets.
namespace token {
constexpr int32_t kTicketGranting = 64;
constexpr int32_t kRefresh = 192;
constexpr int32_t kAccess = 193;
constexpr int32_t kMessenger = 224;
constexpr int32_t kOpenIdKey = 1;
}  // namespace token

constexpr const char* kLogOff = "qel.logoff";

constexpr base::Millis kCodeLife = 10min;
constexpr base::Millis kTicketLife = 7 * 24h;
constexpr base::Millis kAccessLife = 2h;
constexpr base::Millis kRefreshLife = 90 * 24h;
constexpr base::Millis kPageLife = 1min;  // it travels in the clear, for one request

constexpr size_t kLargestBusiness = 16 << 20;
constexpr size_t kWorthPacking = 512;
/// Clients end the connection at a packet of 1 MB, but unpack whatever says that it is packed.
constexpr size_t kMostUnpacked = 512 << 10;
constexpr size_t kPieceSize = 256 << 10;

template <class Body>
std::string packed(const Body& body) {
  std::string bytes;
  PackGask(body, bytes, kLargestBusiness);
  return bytes;
}

/// Tickets are hexadecimal, so one ticket has many spellings.
std::string canonical(const std::string& ticket) {
  return base::fromHex(ticket).value_or("");
}

/// A command's own data; empty fields when it is damaged or missing.
template <class Body>
Body opened(const std::string& bytes) {
  Body body;
  if (UnpackGask(bytes, body) != Gask::Ok) return {};
  return body;
}

int64_t seconds(base::Millis time) {
  return time.count() / 1000;
}

/// The key that both sides know after each has seen the other's public key.
struct Agreement {
  std::string publicKey;
  std::string key;
};

std::optional<Agreement> agreeOnKey(std::string_view clientKey) {
  const auto pair = platform::EcKeyPair::generate(platform::Curve::p256);
  const auto secret = pair ? pair->agreeWithDer(clientKey) : std::nullopt;
  if (!secret || secret->size() < 16) return std::nullopt;
  return Agreement{pair->publicDer(), secret->substr(0, 16)};
}

/// Of the data that the client has packed; 0 when it has not.
size_t unpackedSize(const ZmfUpstream& request) {
  const ZmfBusiControl& control = request.BusiControl;
  const auto size = static_cast<size_t>(control.LenBeforeComp);
  return control.CompFlag == 1 && size <= kLargestBusiness ? size : 0;
}

/// As the application gave it to the client, which may have packed it.
std::string businessData(const ZmfUpstream& request) {
  const size_t size = unpackedSize(request);
  const auto plain =
      size > 0 ? base::inflate(request.BusiBuff, size, base::Packing::zlib) : std::nullopt;
  return plain && plain->size() == size ? *plain : request.BusiBuff;
}

}  // namespace

AccessServer::AccessServer(Cloud& cloud, Keys keys)
    : cloud_(cloud),
      fixedKey_(std::move(keys.fixedKey)),
      tickets_(std::move(keys.ticketSecret), std::bind_front(&Cloud::loginSeal, &cloud)) {}

const std::map<std::string, AccessServer::Handler, std::less<>>& AccessServer::commands() {
  static const std::map<std::string, Handler, std::less<>> all = {
      {"qel.handshake", &AccessServer::handshake},
      {"qelcloud.handshake", &AccessServer::handshake},
      {"qel.heartbeat", &AccessServer::heartbeat},
      {"qelcloud.heartbeat", &AccessServer::heartbeat},
      {"qel.anony.heartbeat", &AccessServer::heartbeat},
      {"qel.loginnouin", &AccessServer::loginWithoutAccount},
      {"qel.login", &AccessServer::login},
      {"qel.getuid", &AccessServer::getUid},
      {"qel.getanonymousuid", &AccessServer::getAnonymousUid},
      {"qelcloud.getwid", &AccessServer::getWid},
      {"qel.gettoken", &AccessServer::getToken},
      {"web.getticket", &AccessServer::getWebTicket},
      {kLogOff, &AccessServer::logOff},
      {"qel.anony.logoff", &AccessServer::agree},
      {"qelcloud.logoff", &AccessServer::agree},
      {"qel.speed4test", &AccessServer::agree},
      {"qelcloud.speed4test", &AccessServer::agree},
      {"qel.gettestip", &AccessServer::listTestServers},
      {"qelcloud.gettestip", &AccessServer::listTestServers},
      {"qel.reportlog", &AccessServer::keepLog},
      {"qelcloud.reportlog", &AccessServer::keepLog},
      {"qelcloud.bind", &AccessServer::agree},
      {"qelcloud.unbind", &AccessServer::agree},
      {"qel.push.register", &AccessServer::registerPush},
      {"qel.anony.register", &AccessServer::registerPush},
      {"qelcloud.push.register", &AccessServer::registerPush},
      {"qel.pushrsp", &AccessServer::acknowledgePush},
      {"qelcloud.pushrsp", &AccessServer::acknowledgePush},
  };
  return all;
}

// The way of every packet.

AccessReply AccessServer::answer(const std::shared_ptr<AccessClient>& client,
                                 std::string_view packet, base::ArrivingBytes::Message* memory) {
  const auto decoded = QelPacketHead::decode(packet);
  const AccessReply hangUp{.closes = true};
  if (!decoded) return hangUp;
  const QelPacketHead& head = decoded->head;
  if (head.flags & QelPacketFlag::Ping) {
    QelPacketHead pong = head;
    pong.flags = QelPacketFlag::Ping;
    return {qel::ServerPackets::packResponse(pong, "", {})};
  }
  const auto mayUnpack = [&](size_t size) {
    return !memory || memory->mayHold(packet.size() + head.plainLength + size);
  };
  const auto key = mayUnpack(0) ? keyFor(head) : std::nullopt;
  auto request = key ? qel::ServerPackets::openRequest(*decoded, *key) : std::nullopt;
  if (!request || !mayUnpack(unpackedSize(*request))) {
    base::logWarning("access", "a packet that does not open");
    return hangUp;
  }
  const auto holder = tickets_.open(TicketKind::b2, head.ticket);
  Result result = handle(*client, head, *request, holder);
  // A ticket is no secret; its key is.
  const bool isProven =
      head.encryptType == QelEncryptTypeB2 && holder && holder->user && !holder->expired;
  const bool hasLeft = request->ServiceCmd == kLogOff;
  if (client->push && isProven && !hasLeft) listen(client, head, *key, *holder);
  if (!result.isAnswered) return {};
  return {pack({*client, head, *request}, std::move(result), *key)};
}

std::optional<std::string> AccessServer::keyFor(const QelPacketHead& head) const {
  switch (head.encryptType) {
    case QelEncryptTypeNone:
      return "";
    case QelEncryptTypeFixedKey:
      return fixedKey_;
    case QelEncryptTypeB2:
    case QelEncryptTypeST:
      return tickets_.key(head.ticket);
    default:
      return std::nullopt;
  }
}

AccessServer::Result AccessServer::handle(AccessClient& client, const QelPacketHead& head,
                                          Upstream& request,
                                          const std::optional<Tickets::Holder>& holder) {
  if (!identify(client, request)) return {.code = code::kIdentifyAgain};

  const bool isBusiness =
      request.ServiceCmd.starts_with("zelvar.") || services_.contains(request.ServiceCmd);
  const auto found = commands().find(request.ServiceCmd);
  if (!isBusiness && found == commands().end()) {
    // A probe wants nothing but to know how long it takes.
    if (request.ServiceCmd.starts_with("qeltest/")) return {.data = businessData(request)};
    base::logWarning("access", "nobody answers " + request.ServiceCmd);
    return {.code = code::kUnknownCommand};
  }
  Call call{client, head, request};
  if (const int16_t refused = authenticate(call, holder)) return {.code = refused};
  if (!isBusiness) return (this->*found->second)(call);
  return call.user ? business(call) : Result{.code = code::kSignInAgain};
}

bool AccessServer::identify(AccessClient& client, Upstream& request) {
  // The network is no part of the phone.
  if (const std::string& info = request.DeviceInfo; !info.empty()) {
    const std::lock_guard lock(mutex_);  // pushes read it
    client.phone = base::sha1(info.substr(0, info.rfind("&network=")));
  }
  const bool isShort =
      request.Puv.empty() && request.DeviceInfo.empty() && request.Token.Token.empty();
  if (request.SessionHash == 0) return true;
  if (isShort) {
    if (client.isHttp || client.identityHash != request.SessionHash) return false;
    request.Token = client.token;
    return true;
  }
  client.identityHash = request.SessionHash;
  client.token = request.Token;
  return true;
}

int16_t AccessServer::authenticate(Call& call, const std::optional<Tickets::Holder>& holder) const {
  if (call.head.encryptType != QelEncryptTypeB2) return 0;
  if (!holder) return code::kSignInAgain;
  call.user = holder->user;
  // It can be ended at any time, with whatever is left of it.
  if (call.request.ServiceCmd == kLogOff) return 0;
  if (holder->expired) return code::kTicketExpired;

  const ZmfTokenInfo& shown = call.request.Token;
  if (shown.Type == token::kTicketGranting && call.user) {
    const auto owner = tickets_.open(TicketKind::ticketGranting, shown.Token);
    return owner && !owner->expired && owner->user == call.user ? 0 : code::kSignInAgain;
  }
  if (shown.Type != token::kAccess && shown.Type != token::kRefresh &&
      shown.Type != token::kMessenger) {
    return 0;
  }
  const auto owner = ownerOf(shown.Token);
  // On the way to the first account there is a ticket, but no token yet.
  if (!owner) return call.user || !shown.Token.empty() ? code::kSignInAgain : 0;
  if (call.user && owner->user != call.user) return code::kSignInAgain;
  // An access token is renewed without the user; the end of the other one is the end of the login.
  if (owner->expired)
    return shown.Type == token::kAccess ? code::kTokenExpired : code::kSignInAgain;
  return 0;
}

std::string AccessServer::pack(const Call& call, Result result, const std::string& key) {
  QelPacketHead head = call.head;
  head.flags = QelPacketFlag::SessionHash;
  const bool inPieces = !call.client.isHttp && (call.head.flags & QelPacketFlag::Tlv) &&
                        result.data.size() > kPieceSize;
  ZmfDownstream body;
  body.Seq = call.request.Seq;
  body.QelCode = result.code;
  body.BizCode = result.businessCode;
  body.QelMsg = result.message;
  body.ServiceCmd = call.request.ServiceCmd;
  if (!inPieces) {
    const bool isAsked = call.request.BusiControl.RspCompFlag == 1;
    if (result.data.size() >= (isAsked ? kWorthPacking : kMostUnpacked)) {
      ZmfBusiControl control;
      control.CompFlag = 1;
      control.LenBeforeComp = static_cast<int64_t>(result.data.size());
      result.extra.put(KEY_EXTRA_BUSICOMPCONTROL, control);
      result.data = base::deflate(result.data);
    }
    body.BusiBuff = result.data;
  }
  if (!result.extra.empty()) body.Extra = result.extra.encode();
  if (inPieces) head.flags |= QelPacketFlag::Tlv;

  std::string reply = qel::ServerPackets::packResponse(head, key, body);
  for (size_t at = 0; inPieces && at < result.data.size(); at += kPieceSize) {
    const bool isLast = at + kPieceSize >= result.data.size();
    reply += qel::ServerPackets::packTlvPiece(std::string_view(result.data).substr(at, kPieceSize),
                                              isLast, true, head.encryptType, key);
  }
  return reply;
}

// Keeping the connection.

AccessServer::Result AccessServer::handshake(const Call&) {
  QelCmdHandShakeRsp reply;
  reply.clientInfo = "127.0.0.1/0/0/0/home";
  return {.data = packed(reply)};
}

AccessServer::Result AccessServer::heartbeat(const Call& call) {
  Result result;
  addConfig(call, result);
  std::lock_guard lock(mutex_);
  result.data = waitingPushes(call.user, call.client.phone);
  return result;
}

void AccessServer::setConfig(const std::string& section, const std::string& name,
                             const std::string& value) {
  std::lock_guard lock(mutex_);
  config_[section][name] = value;
}

void AccessServer::addConfig(const Call& call, Result& result) {
  mobile_get_config_req wanted;
  try {
    qelgask::UniAttribute extra;
    extra.decode(call.request.Extra);
    extra.get(KEY_EXTRA_CONF_REQ, wanted);
  } catch (const std::exception&) {
    return;
  }
  mobile_get_config_rsp reply;
  {
    std::lock_guard lock(mutex_);
    for (const auto& [section, values] : config_) {
      qelgask::UniAttribute texts;
      for (const auto& [name, value] : values) texts.put(name, value);
      reply.config[section] = texts.encode();
    }
  }
  // Clients that have it all already say so by the cookie.
  reply.cookie = base::toHex(base::md5(packed(reply)));
  if (reply.config.empty() || wanted.cookie == reply.cookie) return;
  const std::string bytes = packed(reply);
  result.extra.put(KEY_EXTRA_CONF_RSP_LEN, static_cast<int32_t>(bytes.size()));
  result.extra.put(KEY_EXTRA_CONF_RSP, qelkel::Bytes(base::deflate(bytes)));
}

// Signing in.

std::string AccessServer::authorise(uint64_t user) const {
  return tickets_.issue(TicketKind::authorisation, tickets_.begin(user), kCodeLife);
}

std::optional<std::string> AccessServer::renewAccessToken(std::string_view refreshToken) const {
  const auto holder = tickets_.open(TicketKind::refreshToken, refreshToken);
  if (!holder || holder->expired) return std::nullopt;
  return tickets_.issue(TicketKind::accessToken, *holder, kAccessLife);
}

std::optional<TicketLogin> AccessServer::holderOf(std::string_view accessToken,
                                                  std::string_view openId) const {
  const auto holder = tickets_.open(TicketKind::accessToken, accessToken);
  if (!holder || holder->expired || tickets_.openId(holder->user) != openId) return std::nullopt;
  return *holder;
}

std::optional<TicketLogin> AccessServer::holderOfWebTicket(std::string_view ticket) const {
  const auto holder = tickets_.open(TicketKind::web, ticket);
  if (!holder || holder->expired) return std::nullopt;
  return *holder;
}

QelCmdLoginRsp AccessServer::newB2(const TicketLogin& login) const {
  QelCmdLoginRsp reply;
  reply.B2 = tickets_.issue(TicketKind::b2, login, kTicketLife);
  reply.GTKEY_B2 = tickets_.key(reply.B2);
  reply.suid = std::to_string(login.user);
  return reply;
}

AccessServer::Result AccessServer::login(const Call& call) {
  // A session ticket counts only as the one that encrypts the packet: that shows its key.
  const auto holder = call.head.encryptType == QelEncryptTypeST
                          ? tickets_.open(TicketKind::session, call.head.ticket)
                          : std::nullopt;
  if (!holder || holder->expired || !cloud_.hasUser(holder->user)) {
    return {.code = code::kSignInAgain};
  }
  return {.data = packed(newB2(*holder))};
}

AccessServer::Result AccessServer::loginWithoutAccount(const Call& call) {
  const auto request = opened<QelCmdLoginNoUinReq>(call.request.BusiBuff);
  const auto agreement = agreeOnKey(request.pubKey);
  if (!agreement) return {.code = code::kSignInAgain};
  QelCmdLoginNoUinRsp key;
  key.public_serverkey = agreement->publicKey;
  Result result{.data = ulvo_symmetry_encrypt2(packed(newB2(tickets_.begin(0))), agreement->key)};
  result.extra.put("qel.loginnouin", key);
  return result;
}

std::optional<Tickets::Holder> AccessServer::ownerOf(std::string_view token) const {
  const auto owner = tickets_.open(TicketKind::accessToken, token);
  return owner ? owner : tickets_.open(TicketKind::refreshToken, token);
}

AccessServer::Result AccessServer::getUid(const Call& call) {
  const auto request = opened<QelCmdGetUidByBusiIdReq>(call.request.BusiBuff);
  // An openid is no secret: whoever comes with one alone must show the token that goes with it.
  const auto holder =
      request.idType == 0 ? redeem(request.busiId, call) : ownerOf(call.request.Token.Token);
  if (!holder || holder->expired || !cloud_.hasUser(holder->user)) {
    return {.code = code::kSignInAgain};
  }
  const uint64_t user = holder->user;
  if (request.idType != 0 && request.busiId != tickets_.openId(user)) {
    return {.code = code::kSignInAgain};
  }
  QelCmdGetUidByBusiIdRsp reply;
  reply.isRegister = 1;
  reply.openid = tickets_.openId(user);
  reply.uid = std::to_string(user);
  reply.refreshtoken = tickets_.issue(TicketKind::refreshToken, *holder, kRefreshLife);
  reply.expiresIn = seconds(kRefreshLife);
  reply.b2Rsp = newB2(*holder);
  reply.accesstoken = tickets_.issue(TicketKind::accessToken, *holder, kAccessLife);
  reply.accesstokenExpiresIn = static_cast<uint32_t>(seconds(kAccessLife));
  return {.data = packed(reply)};
}

AccessServer::Result AccessServer::getAnonymousUid(const Call& call) {
  const auto request = opened<QelCmdGetAnonymousUidBusiReq>(call.request.BusiBuff);
  const auto agreement = agreeOnKey(request.pubKey);
  if (!agreement) return {.code = code::kSignInAgain};
  QelCmdGetAnonymousUidBusiRsp reply;
  reply.uid = base::toHex(base::random().bytes(8));
  reply.b2Rsp = newB2(tickets_.begin(0));
  QelCmdGetAnonyUidExtraRsp key;
  key.public_serverkey = agreement->publicKey;
  Result result{.data = ulvo_symmetry_encrypt2(packed(reply), agreement->key)};
  result.extra.put("qel.getanonymousuid", key);
  return result;
}

AccessServer::Result AccessServer::getWid(const Call& call) {
  const auto request = opened<QelCloudCmdGetWidReq>(call.request.BusiBuff);
  const auto agreement = agreeOnKey(request.pubKey);
  if (!agreement) return {.code = code::kSignInAgain};
  const QelCmdLoginRsp login = newB2(tickets_.begin(0));
  QelCloudCmdGetB2Rsp ticket;
  ticket.B2 = login.B2;
  ticket.GTKEY_B2 = login.GTKEY_B2;
  QelCloudCmdGetWidRsp reply;
  reply.wid = request.wid ? request.wid : static_cast<int64_t>(base::random().next() >> 2) + 1;
  reply.public_serverkey = agreement->publicKey;
  reply.encode_B2 = ulvo_symmetry_encrypt2(packed(ticket), agreement->key);
  return {.data = packed(reply)};
}

AccessServer::Result AccessServer::getToken(const Call& call) {
  const auto renewed = renewAccessToken(call.request.Token.Token);
  if (!renewed) return {.code = code::kSignInAgain};
  TokenInfo fresh;
  fresh.type = token::kAccess;
  fresh.token = *renewed;
  fresh.expiresIn = static_cast<uint32_t>(seconds(kAccessLife));
  QelCmdGetTokenRsp reply;
  reply.tokens.push_back(fresh);
  return {.data = packed(reply)};
}

AccessServer::Result AccessServer::getWebTicket(const Call& call) {
  const auto holder = tickets_.open(TicketKind::b2, call.head.ticket);
  if (call.user == 0 || !holder) return {.code = code::kSignInAgain};
  return {.data = tickets_.issue(TicketKind::web, *holder, kPageLife)};
}

std::optional<Tickets::Holder> AccessServer::redeem(const std::string& code, const Call& call) {
  const auto holder = tickets_.open(TicketKind::authorisation, code);
  if (!holder) return std::nullopt;
  // Only a packet under the ticket's key proves who sent it.
  const std::string sender =
      call.head.encryptType == QelEncryptTypeB2 ? call.head.ticket : base::random().bytes(16);
  return cloud_.useUpTicket(canonical(code), sender) ? holder : std::nullopt;
}

AccessServer::Result AccessServer::logOff(const Call& call) {
  const auto holder = tickets_.open(TicketKind::b2, call.head.ticket);
  if (call.user == 0 || !holder) return {};
  try {
    cloud_.useUpTicket(holder->id, {});
  } catch (const std::exception& error) {  // a full disk
    base::logError("access", std::string("a login cannot be ended: ") + error.what());
    return {.code = code::kNotKept};
  }
  std::lock_guard lock(mutex_);
  std::erase_if(listeners_, [&](const auto& each) {
    const auto client = each.lock();
    return !client || client->login == holder->id;
  });
  // The phone may have signed in again before it could tell of this end.
  const bool isBack = std::ranges::any_of(listeners_, [&](const auto& each) {
    const auto client = each.lock();
    return client && client->user == call.user && client->phone == call.client.phone;
  });
  if (!isBack) pushes_[call.user].taken.erase(call.client.phone);
  return {};
}

AccessServer::Result AccessServer::agree(const Call&) {
  return {};
}

// Measurements and logs.

AccessServer::Result AccessServer::listTestServers(const Call&) {
  QelCmdGetTestSpeedIpListRsp reply;
  reply.ipList = testServers_;
  return {.data = packed(reply)};
}

AccessServer::Result AccessServer::keepLog(const Call& call) {
  // One at a time: a list of empty pieces takes fifty times its size in memory.
  const std::lock_guard lock(logMutex_);
  const auto piece = opened<NEWZMF_LOG::QelCmdReportLog>(businessData(call.request));
  if (!logs_ || piece.logInfos.empty()) return {.code = code::kNotKept};
  const NEWZMF_LOG::LogInfo& part = piece.logInfos.front();
  // Senders need no ticket, so each user has files of their own. A phone numbers its logs by the
  // second.
  const std::string owner = call.user ? std::to_string(call.user) + '-' : "";
  const std::string phone = base::toHex(call.client.phone).substr(0, 8);
  const std::string name = owner + phone + '-' + std::to_string(piece.batchId) + ".log";
  const bool isKept = part.offset <= piece.totalSize && logs_->write(name, part.offset, part.data);
  return {.code = isKept ? int16_t{0} : code::kNotKept};
}

// Business.

AccessServer::Result AccessServer::business(const Call& call) {
  if (const auto other = services_.find(call.request.ServiceCmd); other != services_.end()) {
    return {.data = other->second(call.user, std::string(businessData(call.request)))};
  }
  Answer answer = cloud_.answer(call.user, call.request.ServiceCmd, businessData(call.request));
  if (answer.code == 0) return {.data = std::move(answer.body)};
  // The field is too small for some codes; clients read the text first.
  const bool fits = answer.code == static_cast<int16_t>(answer.code);
  return {.businessCode = static_cast<int16_t>(fits ? answer.code : 1),
          .message = std::to_string(answer.code) + "|",
          .data = std::move(answer.body)};
}

// Pushes.

void AccessServer::listen(const std::shared_ptr<AccessClient>& client, const QelPacketHead& head,
                          const std::string& key, const TicketLogin& login) {
  std::lock_guard lock(mutex_);
  client->pushHead = head;
  client->pushHead.flags = QelPacketFlag::Push;
  client->pushHead.seqNo = 0;
  client->pushKey = key;
  client->user = login.user;
  client->login = login.id;
  pushes_[login.user].taken.try_emplace(client->phone);
  std::erase_if(listeners_, [&](const auto& each) { return each.lock() == client; });
  listeners_.push_back(client);
}

/// A new password ends logins without a word to their connections.
void AccessServer::leaveEndedLogins(uint64_t user) {
  std::set<std::string> tickets;
  {
    std::lock_guard lock(mutex_);
    for (const auto& each : listeners_) {
      const auto client = each.lock();
      if (client && client->user == user) tickets.insert(client->pushHead.ticket);
    }
  }
  std::erase_if(tickets, [this](const auto& ticket) {
    return tickets_.open(TicketKind::b2, ticket).has_value();
  });
  std::lock_guard lock(mutex_);
  std::erase_if(listeners_, [&](const auto& each) {
    const auto client = each.lock();
    return !client || tickets.contains(client->pushHead.ticket);
  });
}

void AccessServer::push(uint64_t user, const std::string& tag, const std::string& data) {
  leaveEndedLogins(user);
  std::lock_guard lock(mutex_);
  Pushes& pushes = pushes_[user];
  pushes.lastTime =
      std::max(static_cast<uint32_t>(base::clock().wallSeconds()), pushes.lastTime + 1);
  NEWPUSHAPI::STMsg message;
  message.AddTime = pushes.lastTime;
  message.data = data;
  message.tag = tag;
  std::erase_if(pushes.waiting,
                [&](const auto& each) { return each.tag == tag && each.data == data; });
  pushes.waiting.push_back(message);
  for (const auto& each : listeners_) {
    const auto client = each.lock();
    if (!client || client->user != user) continue;
    ZmfDownstream body;
    body.ServiceCmd = "qel.push";
    body.BusiBuff = waitingPushes(user, client->phone);
    client->push(qel::ServerPackets::packResponse(client->pushHead, client->pushKey, body));
  }
}

/// Called with the lock.
std::string AccessServer::waitingPushes(uint64_t user, const std::string& phone) const {
  const auto pushes = pushes_.find(user);
  if (pushes == pushes_.end()) return {};
  const auto taken = pushes->second.taken.find(phone);
  const uint32_t last = taken == pushes->second.taken.end() ? 0 : taken->second;
  NEWPUSHAPI::Push batch;
  std::ranges::copy_if(pushes->second.waiting, std::back_inserter(batch.msgs),
                       [&](const auto& message) { return message.AddTime > last; });
  if (batch.msgs.empty()) return {};
  batch.pushTime = batch.msgs.back().AddTime;
  batch.echo = std::to_string(batch.pushTime);
  return packed(batch);
}

AccessServer::Result AccessServer::registerPush(const Call& call) {
  QelCmdPushRegisterRsp reply;
  reply.suid = std::to_string(call.user);
  return {.data = packed(reply)};
}

AccessServer::Result AccessServer::acknowledgePush(const Call& call) {
  const auto taken = opened<NEWPUSHAPI::PushRsp>(call.request.BusiBuff);
  const uint32_t last = base::toNumber<uint32_t>(taken.echo).value_or(0);
  std::lock_guard lock(mutex_);
  Pushes& pushes = pushes_[call.client.user];
  const auto own = pushes.taken.find(call.client.phone);
  if (own == pushes.taken.end()) return {.isAnswered = false};  // it hears none
  own->second = std::max(own->second, last);
  const uint32_t everywhere = std::ranges::min(pushes.taken | std::views::values);
  std::erase_if(pushes.waiting, [&](const auto& message) { return message.AddTime <= everywhere; });
  return {.isAnswered = false};
}

}  // namespace service
