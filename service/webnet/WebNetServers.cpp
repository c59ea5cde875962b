#include "service/webnet/WebNetServers.h"

#include "base/Files.h"
#include "base/RandomSource.h"
#include "service/webnet/AccelerationProxy.h"
#include "service/webnet/DnsAnswers.h"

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
    : domain_(deployment.text("web.domain")),
      origin_(std::move(origin)),
      envelopes_(keyIn(folder, "envelope", deployment),
                 {{endpoint(origin_.port)}, {endpoint(origin_.port)}}),
      config_(keyIn(folder, "config", deployment), domain_, folder / "reports/web-view") {
  const std::string url = "http://" + endpoint(origin_.port);
  deployment.setText("webnet.envelope.server", endpoint(origin_.port));
  deployment.setText("webnet.config.origin", url);
  deployment.setText("webnet.report.origin", url);
  deployment.setText("webnet.probe.host", "probe." + domain_);
  makeOnce(deployment, "webnet.client-code", 15);
  makeOnce(deployment, "webnet.address-key", 8);
  deployment.setText("webnet.dns.address", kAddress);
  deployment.setNumber("webnet.dns.port", origin_.port);
}

std::map<std::string, std::function<base::HttpResponse(const base::HttpRequest&)>>
WebNetServers::handlers() {
  const auto config = std::bind_front(&ConfigServer::answer, &config_);
  return {{"/", std::bind_front(&EnvelopeServer::answer, &envelopes_)},
          {"/huvios", config},
          {"/ajax", config}};
}

base::LoopbackServer::Handler WebNetServers::proxy() const {
  return accelerationProxy(std::bind_front(&WebNetServers::answerAsProxy, this));
}

base::LoopbackServer::Handler WebNetServers::dns() const {
  return [this](base::Connection& peer) { peer.write(answerDns(peer.readSome(), domain_)); };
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
  base::HttpResponse response = origin_.answer(request);
  if (response.part) return {.status = kFetchDirectly};  // a file comes straight from the disk
  // Scripts and style sheets come this way too; pictures and data do not.
  response.headers.emplace("q-proxy-resp", "ds=2");
  return response;
}

}  // namespace service
