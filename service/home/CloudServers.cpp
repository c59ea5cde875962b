#include "service/home/CloudServers.h"

#include "base/Files.h"
#include "base/RandomSource.h"
#include "base/Text.h"
#include "service/home/Archive.h"
#include "service/preview/PreviewServer.h"

namespace service {
namespace {

constexpr const char* kPortalPath = "/portal.txt";
constexpr const char* kPortalMarker = "zelva";
constexpr const char* kImagePath = "/one.png";
/// A single white pixel.
constexpr const char* kImage =
    "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAAAAAA6fptVAAAACklEQVR4nGP4DwABAQEAG7buVgAAAABJRU5ErkJggg==";

/// What only the service may know; a new one until it is kept.
std::string secretIn(const std::filesystem::path& path) {
  constexpr size_t kSize = 32;
  const auto kept = base::readFile(path, 1024);
  return kept && kept->size() == kSize ? *kept : base::random().bytes(kSize);
}

void keepSecret(const std::filesystem::path& path, const std::string& secret) {
  if (base::readFile(path, 1024) == secret || base::replaceFile(path, secret)) return;
  throw std::runtime_error("cannot write " + path.string());
}

NEWZMF_SERVICE::QelSpeedTestIpInfo testServer(const ContentAddress& address) {
  NEWZMF_SERVICE::QelSpeedTestIpInfo server;
  server.ipText = address.host;
  server.port = static_cast<int16_t>(address.uploadPort);
  return server;
}

}  // namespace

void CloudServers::describe(base::Deployment& deployment, const std::string& host, uint16_t port,
                            const std::string& origin) {
  const std::string authority = host + ":" + std::to_string(port);
  const std::string here = "http://" + authority;
  deployment.setNumber("access.ports", port);
  for (const char* const number : {"1", "2", "3"}) {
    deployment.setText(std::string("access.domain.") + number, host);
    deployment.setText(std::string("access.backups.") + number, host + "," + host + "," + host);
  }
  deployment.setNumber("access.appid", 1000);
  // Clients reach a CDN on port 80 only, which is not ours.
  deployment.setText("access.cdn", "");
  deployment.setText("cdn.image", here + kImagePath);
  deployment.setText("portal.url", here + kPortalPath);
  deployment.setText("portal.marker", kPortalMarker);
  deployment.setText("log.server", authority);
  deployment.setText("notes.picture_host", authority);
  deployment.setText("notes.picture_scheme", origin.substr(0, origin.find(':')));
  deployment.setNumber("notes.appid", 1001);
  deployment.setText("upload.host", host);
  deployment.setNumber("upload.port", port);
  deployment.setText("statistics.host", host);
  deployment.setNumber("statistics.port", port);
  deployment.setText("control.url", here + "/control/");
  Web::describe(deployment, origin);
}

CloudServers::CloudServers(const std::filesystem::path& folder, const base::Deployment& deployment,
                           const LoginKeys& loginKeys, base::Durable durable) {
  const auto port = static_cast<uint16_t>(deployment.number("upload.port"));
  const ContentAddress address{deployment.text("upload.host"), port, port};
  cloud_ = std::make_unique<Cloud>(folder, address, durable);
  content_ = std::make_unique<Content>(contentFolder(folder), ContentRights::of(*cloud_));
  cloud_->setStore(content_->store());
  cloud_->checkContents();
  cloud_->setUnpack([this](const std::string& sha) { return unpackArchive(*content_, sha); });

  const std::string ticketSecret = secretIn(secretPath(folder));
  access_ = std::make_unique<AccessServer>(
      *cloud_, AccessServer::Keys{deployment.bytes("access.key"), ticketSecret});
  access_->keepLogs(folder / "logs");
  access_->setTestServers({testServer(address)});
  albumNews_ = std::make_unique<AlbumNews>(*cloud_, *access_);
  login_ = std::make_unique<LoginServer>(loginFolder(folder), *cloud_, loginKeys, ticketSecret,
                                         deployment, durable);
  keepSecret(secretPath(folder), ticketSecret);
  web_ = std::make_unique<Web>(Web::Context{folder, deployment, *cloud_, *content_, *access_});
  addPages();
  addConsent();
}

void CloudServers::addPages() {
  addPreviewServer(*web_);
  for (const auto& [path, handler] : login_->postHandlers()) web_->add(path, handler);
  web_->add("/pic_uploader.fcg", std::bind_front(&Content::takeNotePicture, content_.get()),
            [this](const auto& head) { return cloud_->senderOfNotePicture(head.query("pid")); });
  web_->add(kPortalPath, [](const base::HttpRequest&) {
    return base::HttpResponse{200, {{"Content-Type", "text/plain"}}, kPortalMarker};
  });
  web_->add(kImagePath, [](const base::HttpRequest&) {
    return base::HttpResponse{200, {{"Content-Type", "image/png"}}, *base::fromBase64(kImage)};
  });
}

/// What a partner app hands over when its user agrees to a sign-in. A desk has none of these apps.
void CloudServers::addConsent() {
  const auto add = [&](const std::string& what, std::function<std::string(uint64_t user)> consent) {
    web_->add("/control/" + what, [consent](const base::HttpRequest& request) {
      const auto user = base::toNumber<uint64_t>(request.query("user"));
      if (request.method != "POST" || !user) return base::HttpResponse{403, {}, ""};
      return base::HttpResponse{200, {{"Content-Type", "text/plain"}}, consent(*user)};
    });
  };
  add("authorise", [this](uint64_t user) { return access_->authorise(user); });
  add("password-ticket", [this](uint64_t user) {
    return base::toBase64(login_->handedOver(static_cast<uint32_t>(user)));
  });
}

}  // namespace service
