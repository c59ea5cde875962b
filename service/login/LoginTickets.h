#pragma once

#include "sdk/login/wire/QRCodeCommands.h"
#include "service/login/LoginAccounts.h"
#include "service/tickets/Tickets.h"

namespace service {

/// The service's tickets in the forms in which the login SDK takes them. Any thread.
class LoginTickets {
 public:
  LoginTickets(std::string secret, Tickets::SealOf sealOf)
      : tickets_(std::move(secret), std::move(sealOf)) {}

  TicketLogin begin(uint64_t uin) const { return tickets_.begin(uin); }

  /// The records of a ticket block: who the user is, and the tickets that the request asks for.
  TlvList grant(const LoginAccount& account, const TlvList& request,
                const TicketLogin& login) const;
  /// Stands for the password from now on.
  QRLoginTicket passwordTicket(const TicketLogin& login) const;
  /// The same as the records 0x106, 0x10C and 0x16A.
  void addPasswordTicket(TlvList& records, const TicketLogin& login) const;

  std::optional<Tickets::Holder> open(TicketKind kind, const QByteArray& ticket) const;
  /// The login that the ticket belongs to, if it is the user's and still valid.
  std::optional<TicketLogin> loginOf(TicketKind kind, const QByteArray& ticket, uint64_t uin) const;
  QByteArray keyOf(const QByteArray& ticket) const;

 private:
  QByteArray issue(TicketKind kind, const TicketLogin& login) const;
  void addPlainTickets(TlvList& records, const TicketLogin& login, uint32_t wanted) const;
  void addOpenTickets(TlvList& records, const TicketLogin& login, uint32_t wanted) const;
  void addForeignTickets(TlvList& records, const TicketLogin& login, const TlvList& request) const;

  const Tickets tickets_;
};

}  // namespace service
