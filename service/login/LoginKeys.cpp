#include "service/login/LoginKeys.h"

#include <stdexcept>

#include "base/Files.h"
#include "base/Text.h"
#include "service/login/LoginPaths.h"

namespace service {
namespace {

using platform::EcKeyPair;
using platform::RsaKey;

constexpr int kNoticeBits = 2048;
constexpr int kHandOverBits = 1024;
/// The number under which the login service knows the client.
constexpr int64_t kClientAppid = 527'020'901;

EcKeyPair newExchangeKey() {
  return EcKeyPair::generate(platform::Curve::secp192k1).value();
}

template <class Key, class Make>
Key keyIn(const std::filesystem::path& path, Make make) {
  if (auto kept = Key::fromPem(base::readFile(path, 1 << 16).value_or(""))) return *kept;
  Key made = make();
  if (!base::replaceFile(path, made.privatePem().value())) {
    throw std::runtime_error("cannot write " + path.string());
  }
  return made;
}

}  // namespace

LoginKeys LoginKeys::generate(int noticeBits) {
  return {newExchangeKey(), RsaKey::generate(noticeBits).value(),
          RsaKey::generate(kHandOverBits).value()};
}

LoginKeys LoginKeys::loadOrMake(const std::filesystem::path& folder) {
  return {
      keyIn<EcKeyPair>(folder / "exchange.pem", newExchangeKey),
      keyIn<RsaKey>(folder / "notice.pem", [] { return RsaKey::generate(kNoticeBits).value(); }),
      keyIn<RsaKey>(folder / "hand-over.pem",
                    [] { return RsaKey::generate(kHandOverBits).value(); })};
}

void LoginKeys::describe(base::Deployment& settings, const std::string& address,
                         uint16_t port) const {
  const std::string endpoint = address + ":" + std::to_string(port);
  const std::string url = "http://" + endpoint;
  for (const std::string transport : {"login.tcp", "login.http"}) {
    settings.setText(transport + ".addresses", endpoint + "," + endpoint + "," + endpoint);
    settings.setText(transport + ".names", endpoint + "," + endpoint);
  }
  settings.setNumber("login.channel.port", port);
  settings.setNumber("login.appid", kClientAppid);
  settings.setText("login.log.url", url);
  settings.setText("login.qr.prefix", url + kQrPath);
  settings.setText("login.notice.urls", url + kNoticePath);
  settings.setText("login.forget-url", url + kPasswordResetPath);
  settings.setText("password.forget-url", url + kSeparatePasswordResetPath);
  const std::string point = exchange.publicPoint(EcKeyPair::Point::uncompressed);
  settings.setBytes("login.ecdhKey", point);
  // Opens login stores of earlier clients. This cloud has had none, so any lasting text will do.
  settings.setText("login.commonKeyText", base::toHex(point.substr(1, 8)));
  settings.setBytes("login.notice.key", notice.publicPem().value());
  settings.setText("login.handover.public", base::toBase64(handOver.publicDer().value()));
  settings.setBytes("login.handover.private", handOver.privatePem().value());
}

}  // namespace service
