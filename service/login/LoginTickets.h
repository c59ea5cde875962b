#pragma once

#include "sdk/login/wire/QRCodeCommands.h"
#include "service/login/LoginAccounts.h"
#include "service/tickets/Tickets.h"

namespace service {

/// The service's tickets in the forms in which the login SDK takes them. Any thread.
class LoginTickets {
 public:
  explicit LoginTickets(std::string secret) : tickets_(std::move(secret)) {}

  /// The records of a ticket block: who the user is, and the tickets that the request asks for.
  TlvList grant(const LoginAccount& account, const TlvList& request) const;
  /// Stands for the password from now on.
  QRLoginTicket passwordTicket(uint32_t uin) const;
  /// The same as the records 0x106, 0x10C and 0x16A.
  void addPasswordTicket(TlvList& records, uint32_t uin) const;

  std::optional<Tickets::Holder> open(TicketKind kind, const QByteArray& ticket) const;
  /// Whether the ticket is the user's and still valid.
  bool proves(TicketKind kind, const QByteArray& ticket, uint64_t uin) const;
  QByteArray keyOf(const QByteArray& ticket) const;

 private:
  QByteArray issue(TicketKind kind, uint32_t uin) const;
  void addPlainTickets(TlvList& records, uint32_t uin, uint32_t wanted) const;
  void addOpenTickets(TlvList& records, uint32_t uin, uint32_t wanted) const;
  void addForeignTickets(TlvList& records, uint32_t uin, const TlvList& request) const;

  const Tickets tickets_;
};

}  // namespace service
