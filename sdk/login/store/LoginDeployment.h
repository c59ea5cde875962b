#pragma once

#include <QByteArray>
#include <QList>
#include <QString>
#include <mutex>

#include "base/Deployment.h"

struct LoginEndpoint {
  QString host;
  uint16_t port = 0;
  bool operator==(const LoginEndpoint&) const = default;
};

/// What the login SDK reads from the settings of the deployment. One for each program:
/// base::shared<LoginDeployment>(). Any thread.
///
///   login.ecdhKey                        the server's secp192k1 point, as bytes
///   login.tcp.addresses, .names          "host:port,host:port"; likewise login.http.*
///   login.tcp.addresses.mobile, .unicom  for these carriers, where they differ
///   login.log.url                        scheme and host of the log server
///   login.qr.prefix                      how the text of a login QR code begins
///   login.images.url, login.testAccount  pictures of the quick login
///   login.log.key, login.oldTicketKey    where they differ from the customary ones
class LoginDeployment {
 public:
  /// Before the SDK starts. Without it the settings come from their default file.
  void set(base::Deployment settings);
  base::Deployment settings();

  QString text(std::string_view name);
  QByteArray bytes(std::string_view name);
  /// Leaves out what is no "host:port".
  QList<LoginEndpoint> endpoints(std::string_view name);

  /// Of log packages that carry no ticket.
  QByteArray logUploadKey();
  /// Opens ticket files that were written before each installation had a key of its own.
  QByteArray oldTicketKey();

 private:
  std::mutex mutex_;
  std::optional<base::Deployment> settings_;
};
