#include "service/home/HomeCloud.h"

#include <sys/file.h>

#include <system_error>

#include "base/Files.h"
#include "base/Inflate.h"
#include "base/RandomSource.h"
#include "base/Text.h"
#include "service/access/AlbumNews.h"
#include "service/account/KeptDatabase.h"
#include "service/content/ContentStore.h"
#include "service/home/Archive.h"
#include "service/login/LoginServer.h"
#include "service/preview/PreviewServer.h"
#include "service/web/Patches.h"
#include "service/webnet/WebNetServers.h"

namespace service {
namespace {

constexpr const char* kAddress = "127.0.0.1";
constexpr const char* kTicketSecret = "ticket-secret";
constexpr const char* kContentFolder = "content";
constexpr const char* kLoginFolder = "login";
constexpr const char* kPortalPath = "/portal.txt";
constexpr const char* kPortalMarker = "zelva";
constexpr const char* kStatisticsPath = "/w.cgi";
constexpr const char* kImagePath = "/one.png";
/// A single white pixel.
constexpr const char* kImage =
    "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAAAAAA6fptVAAAACklEQVR4nGP4DwABAQEAG7buVgAAAABJRU5ErkJggg==";

std::unique_ptr<base::HeldPort> tryPort(uint16_t port) {
  try {
    return std::make_unique<base::HeldPort>(port, kAddress);
  } catch (const std::system_error&) {
    return nullptr;
  }
}

/// The wanted port when it is free, else another. None that the system gives to outgoing
/// connections: one of those could have it when the cloud comes back, and phones that run go on
/// asking there.
std::unique_ptr<base::HeldPort> choosePort(uint16_t wanted) {
  constexpr uint16_t kFirstPort = 20'000;
  constexpr uint16_t kPorts = 12'000;
  auto held = wanted != 0 ? tryPort(wanted) : nullptr;
  for (int tries = 100; !held && tries > 0; --tries) {
    held = tryPort(static_cast<uint16_t>(kFirstPort + base::random().below(kPorts)));
  }
  return held ? std::move(held) : std::make_unique<base::HeldPort>(0, kAddress);
}

/// Keys that are missing are made anew.
base::Deployment loadOrMake(const std::filesystem::path& path) {
  constexpr size_t kKeySize = 16;
  base::Deployment deployment = base::Deployment::load(path).value_or(base::Deployment());
  for (const char* const name : {"access.key", "control.key"}) {
    if (deployment.bytes(name).size() != kKeySize)
      deployment.setBytes(name, base::random().bytes(kKeySize));
  }
  return deployment;
}

/// The lock ends with the file, also when the program is killed.
base::File lockFolder(const std::filesystem::path& folder) {
  auto file = base::File::open(folder / "lock", base::FileMode::readWrite);
  if (!file) throw std::runtime_error("cannot write into " + folder.string());
  if (::flock(file->descriptor(), LOCK_EX | LOCK_NB) != 0) {
    throw std::runtime_error("another cloud is already running on " + folder.string());
  }
  return std::move(*file);
}

/// The ticket secret is written last, so it shows that all the rest has been there.
void expectAll(const std::filesystem::path& folder) {
  if (!std::filesystem::exists(folder / kTicketSecret)) return;
  expectDatabase(Cloud::databasePath(folder));
  expectDatabase(LoginServer::databasePath(folder / kLoginFolder));
  // Else the cloud would begin an empty store, for instance where a disk is not mounted.
  const std::filesystem::path contents = ContentStore::wholeFolder(folder / kContentFolder);
  if (std::filesystem::exists(contents)) return;
  throw std::runtime_error(contents.string() +
                           " is missing. Mount its disk or put the whole folder back from a copy. "
                           "If the contents are lost, make it an empty folder: phones will bring "
                           "the photos that they still have.");
}

std::filesystem::path privateFolder(const std::filesystem::path& folder) {
  std::filesystem::create_directories(folder);
  std::filesystem::permissions(folder, std::filesystem::perms::owner_all);
  return folder;
}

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

}  // namespace

std::filesystem::path HomeCloud::deploymentPath(const std::filesystem::path& folder) {
  return folder / "deployment";
}

HomeCloud::HomeCloud(const std::filesystem::path& folder)
    : folder_(privateFolder(folder)),
      lock_(lockFolder(folder)),
      deployment_(loadOrMake(deploymentPath(folder))) {
  expectAll(folder);
  const auto held = choosePort(static_cast<uint16_t>(deployment_.number("upload.port")));
  const uint16_t port = held->port();
  describe(port);
  cloud_ =
      std::make_unique<Cloud>(folder, ContentAddress{kAddress, port, port}, base::Durable::machine);
  content_ = std::make_unique<Content>(folder / kContentFolder, ContentRights::of(*cloud_));
  cloud_->setStore(content_->store());
  cloud_->findLostContents();
  cloud_->setUnpack([this](const std::string& sha) { return unpackArchive(*content_, sha); });
  const std::string ticketSecret = secretIn(folder / kTicketSecret);
  access_ = std::make_unique<AccessServer>(
      *cloud_, AccessServer::Keys{deployment_.bytes("access.key"), ticketSecret});
  access_->keepLogs(folder / "logs");
  pushAlbumNews(*cloud_, *access_);
  NEWZMF_SERVICE::QelSpeedTestIpInfo here;
  here.ipText = kAddress;
  here.port = static_cast<int16_t>(port);
  access_->setTestServers({here});
  web_ = std::make_unique<Web>(Web::Context{folder, deployment_, *cloud_, *content_, *access_});
  addPreviewServer(*web_);
  const LoginKeys loginKeys = LoginKeys::loadOrMake(folder / kLoginFolder);
  loginKeys.describe(deployment_, kAddress, port);
  login_ = std::make_unique<LoginServer>(folder / kLoginFolder, *cloud_, loginKeys, ticketSecret,
                                         deployment_, base::Durable::machine);
  keepSecret(folder / kTicketSecret, ticketSecret);
  for (const auto& [path, handler] : login_->postHandlers()) web_->add(path, handler);
  control_ = std::make_unique<Control>(*cloud_, *access_, *content_, *login_,
                                       deployment_.text("control.key"));
  port_ = std::make_unique<AccessPort>(
      *access_, [this](const auto& request, auto& peer) { return answerHttp(request, peer); }, port,
      kAddress, [this](base::Connection& connection) { login_->serve(connection); });
  const auto page = [this](const base::HttpRequest& request) {
    return web_->serves(request.path()) ? std::optional(web_->answer(request)) : std::nullopt;
  };
  webNet_ = std::make_unique<WebNetServers>(folder, deployment_, WebNetServers::Origin{port, page});
  save();
}

HomeCloud::~HomeCloud() = default;

void HomeCloud::remember(const std::string& name, const std::string& value) {
  if (deployment_.text(name) == value) return;
  deployment_.setText(name, value);
  save();
}

void HomeCloud::save() const {
  if (!deployment_.save(deploymentPath(folder_))) {
    throw std::runtime_error("cannot write into " + folder_.string());
  }
}

void HomeCloud::describe(uint16_t port) {
  const std::string address = kAddress;
  const std::string here = "http://" + address + ":" + std::to_string(port);
  const std::string three = address + "," + address + "," + address;
  deployment_.setNumber("access.ports", port);
  for (const char* const number : {"1", "2", "3"}) {
    deployment_.setText(std::string("access.domain.") + number, address);
    deployment_.setText(std::string("access.backups.") + number, three);
  }
  deployment_.setNumber("access.appid", 1000);
  // Clients reach a CDN on port 80 only, which is not ours.
  deployment_.setText("access.cdn", "");
  deployment_.setText("cdn.image", here + kImagePath);
  deployment_.setText("portal.url", here + kPortalPath);
  deployment_.setText("portal.marker", kPortalMarker);
  deployment_.setText("log.server", address + ":" + std::to_string(port));
  deployment_.setText("notes.picture_host", address + ":" + std::to_string(port));
  deployment_.setText("notes.picture_scheme", "http");
  deployment_.setNumber("notes.appid", 1001);
  deployment_.setText("upload.host", address);
  deployment_.setNumber("upload.port", port);
  deployment_.setText("statistics.host", address);
  deployment_.setNumber("statistics.port", port);
  Web::describe(deployment_, here);
  PatchShelf::describeKey(deployment_, PatchShelf(folder_).key());
  deployment_.setText("control.url", here + "/control/");
}

std::optional<base::HttpResponse> HomeCloud::answerHttp(const base::HttpRequest& request,
                                                        base::Connection& connection) {
  if (request.path() == kPortalPath) {
    return base::HttpResponse{200, {{"Content-Type", "text/plain"}}, kPortalMarker};
  }
  if (request.path() == kImagePath) {
    return base::HttpResponse{200, {{"Content-Type", "image/png"}}, *base::fromBase64(kImage)};
  }
  if (request.path() == kStatisticsPath) {
    content_->addReport(base::inflate(request.body, 1 << 20).value_or(request.body));
    return base::HttpResponse{};
  }
  if (web_->serves(request.path())) return web_->answer(request);
  if (request.path().starts_with("/control/")) return control_->answer(request);
  return content_->answer(request, connection);
}

}  // namespace service
