#include "service/login/LoginTickets.h"

#include "sdk/login/wire/TicketTlvs.h"
#include "sdk/login/wire/VerificationTlvs.h"

namespace service {
namespace {

using namespace std::chrono_literals;

constexpr std::chrono::seconds kTicketLife = 30 * 24h;
/// Each use brings a new one, which lives as long again.
constexpr std::chrono::seconds kPasswordTicketLife = std::chrono::days(365);
constexpr auto kTicketSeconds = static_cast<uint32_t>(kTicketLife.count());

/// A ticket that travels as opaque bytes, by its bit in the request's bitmap.
struct PlainTicket {
  uint32_t bit;
  uint16_t tag;
  TicketKind kind = TicketKind::web;
  uint16_t keyTag = 0;
};
constexpr PlainTicket kPlainTickets[] = {
    {0x1, 0x101},
    {0x2, 0x10B},
    {0x4, 0x115},
    {0x10, 0x102},
    {0x20, 0x103},
    {0x40, 0x10A, TicketKind::ticketGranting, 0x10D},
    {0x80, 0x114, TicketKind::session, 0x10E},
    {0x200, 0x11C},
    {0x1000, 0x120},
    {0x2000, 0x121},
    {0x10000, 0x133, TicketKind::web, 0x134},
    {0x20000, 0x136},
    {0x40000, 0x143, TicketKind::d2, 0x305},
    {0x80000, 0x164},
    {0x100000, 0x16D},
    {0x200000, 0x171},
    {0x2000000, 0x203},
};

constexpr uint32_t kOpenKeyBit = 0x4000;
constexpr uint32_t kAccessTokenBit = 0x8000;
constexpr uint32_t kPayTokenBit = 0x800000;
constexpr uint32_t kPfKeyBit = 0x1000000;

void addUser(TlvList& records, const LoginAccount& account) {
  records.add<AuthexTlv_0x113>().dwUin = account.uin;
  records.add<AuthexTlv_0x118>().sName = account.name;
  records.add<AuthexTlv_0x11a>().sNickName = account.nickname;
  records.add<AuthexTlv_0x167>().sImgUrl = account.avatar;
  records.add<AuthexTlv_0x186>().cFlag = account.hasPassword;
  records.add<AuthexTlv_0x130>().dwTime = static_cast<uint32_t>(base::clock().wallSeconds());
  records.add<AuthexTlv_0x11f>().dwExchangeTime = kTicketSeconds;
}

}  // namespace

TlvList LoginTickets::grant(const LoginAccount& account, const TlvList& request,
                            const TicketLogin& login) const {
  TlvList records;
  addUser(records, account);
  if (!request.find(0x108)) records.addBytes(0x108, AuthexRandStr(kAuthexKeySize));
  const auto application = request.find<AuthexTlv_0x100>();
  const uint32_t wanted = application ? application->dwGetSig : 0;
  addPlainTickets(records, login, wanted);
  addOpenTickets(records, login, wanted);
  addForeignTickets(records, login, request);
  return records;
}

void LoginTickets::addPlainTickets(TlvList& records, const TicketLogin& login,
                                   uint32_t wanted) const {
  auto& validity = records.add<AuthexTlv_0x138>();
  for (const PlainTicket& type : kPlainTickets) {
    if (!(wanted & type.bit)) continue;
    const QByteArray ticket = issue(type.kind, login);
    records.addBytes(type.tag, ticket);
    if (type.keyTag) records.addBytes(type.keyTag, keyOf(ticket));
    validity.lifetimes.push_back({type.tag, kTicketSeconds});
  }
}

void LoginTickets::addOpenTickets(TlvList& records, const TicketLogin& login,
                                  uint32_t wanted) const {
  const QByteArray openId = bytesOf(tickets_.openId(login.user));
  const auto add = [&]<class Record>(uint32_t bit, QByteArray Record::*id, auto ticket) {
    if (!(wanted & bit)) return;
    Record& record = records.add<Record>();
    record.*id = openId;
    record.*ticket = issue(TicketKind::web, login);
  };
  add(kOpenKeyBit, &AuthexTlv_0x125::openId, &AuthexTlv_0x125::acSigBuff);
  add(kAccessTokenBit, &AuthexTlv_0x132::openId, &AuthexTlv_0x132::accessToken);
  add(kPayTokenBit, &AuthexTlv_0x199::openId, &AuthexTlv_0x199::payToken);
  add(kPfKeyBit, &AuthexTlv_0x200::PF, &AuthexTlv_0x200::PFKey);
}

void LoginTickets::addForeignTickets(TlvList& records, const TicketLogin& login,
                                     const TlvList& request) const {
  const auto others = request.find<AuthexTlv_0x116>();
  for (const uint32_t appid : others ? others->adwAppidList : std::vector<uint32_t>()) {
    auto& session = records.add<AuthexTlv_0x11d>();
    session.dwAppid = appid;
    session.acSig = issue(TicketKind::session, login);
    session.acSigKey = keyOf(session.acSig);
  }
  const auto domains = request.find<AuthexTlv_0x511>();
  if (!domains) return;
  auto& keys = records.add<AuthexTlv_0x512>();
  for (const QString& domain : domains->domainDict.keys().mid(0, 20)) {
    keys.pskeyDict[domain] = issue(TicketKind::web, login);
    keys.pt4tokenDict[domain] = issue(TicketKind::web, login);
  }
}

QRLoginTicket LoginTickets::passwordTicket(const TicketLogin& login) const {
  const QByteArray ticket = issue(TicketKind::password, login);
  return {ticket, keyOf(ticket), issue(TicketKind::noPicture, login)};
}

void LoginTickets::addPasswordTicket(TlvList& records, const TicketLogin& login) const {
  const QRLoginTicket ticket = passwordTicket(login);
  records.addBytes(0x106, ticket.sig);
  records.addBytes(0x10C, ticket.sigKey);
  records.addBytes(0x16A, ticket.noPicSig);
}

std::optional<Tickets::Holder> LoginTickets::open(TicketKind kind, const QByteArray& ticket) const {
  return tickets_.open(kind, viewOf(ticket));
}

std::optional<TicketLogin> LoginTickets::loginOf(TicketKind kind, const QByteArray& ticket,
                                                 uint64_t uin) const {
  const auto holder = open(kind, ticket);
  return holder && !holder->expired && holder->user == uin ? holder : std::nullopt;
}

QByteArray LoginTickets::keyOf(const QByteArray& ticket) const {
  return bytesOf(tickets_.key(viewOf(ticket)));
}

QByteArray LoginTickets::issue(TicketKind kind, const TicketLogin& login) const {
  return bytesOf(tickets_.issue(kind, login,
                                kind == TicketKind::password ? kPasswordTicketLife : kTicketLife));
}

}  // namespace service
