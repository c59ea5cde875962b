#pragma once

#include <QList>
#include <QString>

#include "base/Clock.h"

namespace webnet {

/// One resolved address. A value.
struct RXDNSRecord {
  QString value;
  int ttl = 0;            // seconds, an hour at most
  int64_t timeStamp = 0;  // seconds since 1970

  bool expired() const;
};

/// What is known of one host. A value.
struct RXDNSManagerItem {
  /// The index of the record to use.
  enum Status { useFirst = 0, useSecond = 1, unusable = 2 };

  QList<RXDNSRecord> records;
  Status status = useFirst;
  int err = 0;
};

/// Asks one DNS server over UDP, on a new socket each time. Blocks; any worker thread.
class RXDNSUDPResolver {
 public:
  enum Error {
    noSocket = -1,
    noTimeout = -2,
    notSent = -3,
    notReceived = -4,
    tooShortForQuestions = -5,
    tooShortForAnswers = -6,
    noAddress = -7,
  };

  /// The deployment's server.
  RXDNSUDPResolver();
  RXDNSUDPResolver(const QString& address, uint16_t port, base::Millis timeout = kTimeout);

  /// The records in the server's order, or an Error. Datagrams of other senders, and those that
  /// answer another question, are skipped.
  RXDNSManagerItem query(const QString& host) const;
  /// The local address of the route to the server: "0.0.0.0" without one, null on failure.
  QString localIp() const;
  const QString& address() const { return address_; }

 private:
  static constexpr base::Millis kTimeout{4000};

  const QString address_;
  const uint16_t port_;
  const base::Millis timeout_;
};

}  // namespace webnet
