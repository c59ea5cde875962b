#include "sdk/login/store/LoginDeployment.h"

#include <QStringList>

void LoginDeployment::set(base::Deployment settings) {
  const std::lock_guard lock(mutex_);
  settings_ = std::move(settings);
}

base::Deployment LoginDeployment::settings() {
  const std::lock_guard lock(mutex_);
  if (!settings_) settings_ = base::Deployment::load();
  return settings_.value_or(base::Deployment());
}

QString LoginDeployment::text(std::string_view name) {
  return QString::fromStdString(settings().text(name));
}

QByteArray LoginDeployment::bytes(std::string_view name) {
  return QByteArray::fromStdString(settings().bytes(name));
}

QList<LoginEndpoint> LoginDeployment::endpoints(std::string_view name) {
  QList<LoginEndpoint> found;
  for (const QString& entry : text(name).split(',')) {
    const LoginEndpoint endpoint{entry.section(':', 0, -2).trimmed(),
                                 entry.section(':', -1).toUShort()};
    if (!endpoint.host.isEmpty() && endpoint.port != 0) found << endpoint;
  }
  return found;
}

QByteArray LoginDeployment::logUploadKey() {
  const QByteArray given = bytes("login.log.key");
  return given.isEmpty() ? QByteArray("b]4Ny;Hq%0Fr/=Ko") : given;
}

QByteArray LoginDeployment::oldTicketKey() {
  const QByteArray given = bytes("login.oldTicketKey");
  return given.isEmpty() ? QByteArray("q!Tr9#mZ=eK,uP4d") : given;
}
