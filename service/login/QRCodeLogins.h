#pragma once

#include "service/login/LoginTickets.h"
#include "service/login/Pending.h"

namespace service {

/// Logs in a device that shows a code, once a device that is logged in has scanned and confirmed
/// it. The picture does not hold the signature that fetches the ticket, so seeing it gains nothing.
/// One thread at a time.
class QRCodeLogins {
 public:
  /// The prefix is how the text of a code begins.
  QRCodeLogins(const LoginTickets& tickets, QString prefix)
      : tickets_(tickets), prefix_(std::move(prefix)) {}

  /// `user` is the holder of the ticket that the request came under, or 0. Null for a damaged one.
  QByteArray answer(uint32_t user, const QByteArray& request);

  const QString& lastText() const { return lastText_; }

 private:
  static constexpr std::chrono::seconds kLife{120};
  struct Code {
    QString appName;
    uint32_t scannedBy = 0;
    /// Begins with the confirmation.
    std::optional<TicketLogin> login{};
  };

  void show(QRCodeCmd_0x31& command);
  void query(QRQueryCmd& command);
  void scan(QRScannerCmd& command, uint32_t user);

  const LoginTickets& tickets_;
  const QString prefix_;
  /// By the key in the picture, and that key by the signature of the device that shows it.
  Pending<Code> codes_{kLife};
  Pending<QByteArray> keys_{kLife};
  QString lastText_;
};

}  // namespace service
