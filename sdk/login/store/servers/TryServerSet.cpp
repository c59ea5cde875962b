#include "sdk/login/store/servers/TryServerSet.h"

#include "base/Process.h"

namespace {

enum Place : size_t { preferred, firstName, lastAnswered, secondName, answeredBefore };

/// Under which keys a place is stored; the host names never are.
constexpr std::pair<const char*, const char*> kKeys[] = {
    {"IP1", "PORT1"}, {}, {"IP2", "PORT2"}, {}, {"DEFAULT_IP", "DEFAULT_PORT"}};

bool isUsable(const LoginEndpoint& server) {
  return !server.host.isEmpty() && server.port != 0 &&
         server.host.toUtf8().size() <= TryServerSet::kLongestHost;
}

std::string settingOf(LoginTransport transport, const char* kind) {
  return std::string(transport == LoginTransport::http ? "login.http." : "login.tcp.") + kind;
}

QList<LoginEndpoint> addresses(LoginTransport transport, const QString& carrier) {
  const auto& deployment = base::shared<LoginDeployment>();
  const std::string setting = settingOf(transport, "addresses");
  QList<LoginEndpoint> own;
  if (carrier == u"中国移动") own = deployment->endpoints(setting + ".mobile");
  if (carrier == u"中国联通") own = deployment->endpoints(setting + ".unicom");
  return own.isEmpty() ? deployment->endpoints(setting) : own;
}

/// Fills the places from the list, beginning anywhere in it, to spread the load.
void deal(const QList<LoginEndpoint>& servers, std::initializer_list<LoginEndpoint*> places) {
  if (servers.isEmpty()) return;
  auto next = static_cast<qsizetype>(base::random().below(static_cast<uint64_t>(servers.size())));
  for (LoginEndpoint* place : places) *place = servers[next++ % servers.size()];
}

}  // namespace

TryServerSet::TryServerSet(LoginTransport transport, const std::optional<QVariantMap>& stored,
                           const QString& carrier)
    : stored_(stored.value_or(QVariantMap())) {
  auto& list = astHostList_;
  if (stored) {
    for (const Place place : {preferred, lastAnswered, answeredBefore}) {
      const auto [host, port] = kKeys[place];
      list[place] = {stored_.value(host).toString(), stored_.value(port).toString().toUShort()};
    }
  } else {
    deal(addresses(transport, carrier),
         {&list[preferred], &list[lastAnswered], &list[answeredBefore]});
  }
  deal(base::shared<LoginDeployment>()->endpoints(settingOf(transport, "names")),
       {&list[firstName], &list[secondName]});
}

std::optional<LoginEndpoint> TryServerSet::getRemortHost() {
  auto server = getNextRemortHost();
  if (!server) resetTryOrder();
  return server;
}

std::optional<LoginEndpoint> TryServerSet::getNextRemortHost() {
  for (size_t place = wNextHostIndex_; place < astHostList_.size(); ++place) {
    if (!isUsable(astHostList_[place])) continue;
    wNextHostIndex_ = (place + 1) % astHostList_.size();
    return astHostList_[place];
  }
  return std::nullopt;
}

bool TryServerSet::updateDictIP(const LoginEndpoint& answered, const LoginEndpoint& next) {
  if (!isUsable(answered)) return false;
  const auto& list = astHostList_;
  store(answeredBefore, list[list[lastAnswered].host.isEmpty() ? answeredBefore : lastAnswered]);
  if (isUsable(next)) store(lastAnswered, answered);
  store(preferred, isUsable(next) ? next : answered);
  if (list[preferred].host == list[lastAnswered].host) store(lastAnswered, {});
  stored_["TIME"] = QString::number(base::clock().wallSeconds());
  resetTryOrder();
  return true;
}

void TryServerSet::store(size_t place, const LoginEndpoint& server) {
  astHostList_[place] = server;
  const auto [host, port] = kKeys[place];
  if (server.host.isEmpty()) {
    stored_.remove(host);
    stored_.remove(port);
  } else {
    stored_[host] = server.host;
    stored_[port] = QString::number(server.port);
  }
}
