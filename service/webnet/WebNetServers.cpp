#include "service/webnet/WebNetServers.h"

#include "base/Files.h"
#include "base/RandomSource.h"

namespace service {
namespace {

using platform::RsaKey;

const std::string kAddress = "127.0.0.1";
constexpr int kKeyBits = 1024;  // the wrapped keys have a fixed length
constexpr int kFetchDirectly = 801;
constexpr int kHostGoesDirect = 803;

/// Also writes its public half into the deployment.
RsaKey keyIn(const std::filesystem::path& folder, const std::string& name,
             base::Deployment& deployment) {
  const std::filesystem::path path = folder / "webnet" / (name + ".pem");
  auto key = RsaKey::fromPem(base::readFile(path, 1 << 16).value_or(""));
  if (!key) {
    key = RsaKey::generate(kKeyBits);
    if (!base::replaceFile(path, key.value().privatePem().value())) {
      throw std::runtime_error("cannot write " + path.string());
    }
  }
  deployment.setBytes("webnet." + name + ".key", key->publicDer().value());
  return *key;
}

/// Phones keep endpoints for hours, so a server returns to the port of its last run.
template <class Server, class Argument>
std::unique_ptr<Server> listen(const Argument& argument, base::Deployment& deployment,
                               const std::string& setting) {
  std::unique_ptr<Server> server;
  try {
    server = std::make_unique<Server>(argument, static_cast<uint16_t>(deployment.number(setting)));
  } catch (const std::system_error&) {
    server = std::make_unique<Server>(argument, uint16_t{0});
  }
  deployment.setNumber(setting, server->port());
  return server;
}

std::string endpoint(uint16_t port) {
  return kAddress + ':' + std::to_string(port);
}

void makeOnce(base::Deployment& deployment, const std::string& name, size_t digits) {
  if (deployment.has(name)) return;
  deployment.setText(name, base::toUpperHex(base::random().bytes(digits)).substr(0, digits));
}

}  // namespace

WebNetServers::WebNetServers(const std::filesystem::path& folder, base::Deployment& deployment,
                             Origin origin)
    : domain_(deployment.text("web.domain")), origin_(std::move(origin)) {
  const std::lock_guard lock(startMutex_);
  const RsaKey envelopeKey = keyIn(folder, "envelope", deployment);
  config_ = std::make_unique<ConfigServer>(keyIn(folder, "config", deployment), domain_,
                                           folder / "reports/web-view");
  dns_ = listen<DnsServer>(domain_, deployment, "webnet.dns.port");
  proxy_ = listen<AccelerationProxy>(std::bind_front(&WebNetServers::answerAsProxy, this),
                                     deployment, "webnet.proxy.port");
  const auto handler = [this](const base::HttpRequest& request, base::Connection&) {
    return answer(request);
  };
  http_ = listen<base::HttpServer>(handler, deployment, "webnet.http.port");
  if (const std::string sockets = deployment.text("home.sockets"); !sockets.empty()) {
    proxy_->listenIn(sockets);
    http_->listenIn(sockets);
  }
  envelopes_ = std::make_unique<EnvelopeServer>(
      envelopeKey, EnvelopeServer::Offer{{endpoint(http_->port())}, {endpoint(proxy_->port())}});

  deployment.setText("webnet.dns.address", kAddress);
  deployment.setText("webnet.envelope.server", endpoint(http_->port()));
  deployment.setText("webnet.config.origin", http_->url(""));
  deployment.setText("webnet.report.origin", http_->url(""));
  deployment.setText("webnet.probe.host", "probe." + domain_);
  makeOnce(deployment, "webnet.client-code", 15);
  makeOnce(deployment, "webnet.address-key", 8);
}

base::HttpResponse WebNetServers::answer(const base::HttpRequest& request) {
  { const std::lock_guard hasStarted(startMutex_); }
  const std::string path = request.path();
  if (path == "/") return envelopes_->answer(request);
  if (path == "/huvios" || path == "/ajax") return config_->answer(request);
  return {.status = 404};
}

base::HttpResponse WebNetServers::answerAsProxy(const base::HttpRequest& request) const {
  const std::string authority = request.header("Host");
  const std::string host = authority.substr(0, authority.rfind(':'));
  if (host != kAddress && !isInDomain(host, domain_)) {
    return {kHostGoesDirect, {{"q-direct-domain", host}}};
  }
  const bool isHome = authority == host + ':' + std::to_string(origin_.port);
  if (!isHome)
    return {.status =
                request.target == "/ping" && host == "probe." + domain_ ? 200 : kFetchDirectly};
  auto response = origin_.answer(request).value_or(base::HttpResponse{.status = kFetchDirectly});
  // Scripts and style sheets come this way too; pictures and data do not.
  response.headers.emplace("q-proxy-resp", "ds=2");
  return response;
}

}  // namespace service
