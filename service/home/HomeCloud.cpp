#include "service/home/HomeCloud.h"

#include <sys/file.h>

#include <QStandardPaths>
#include <cerrno>
#include <system_error>

#include "base/Digest.h"
#include "base/Files.h"
#include "base/Log.h"
#include "base/RandomSource.h"
#include "base/Text.h"
#include "service/account/KeptDatabase.h"
#include "service/account/Links.h"
#include "service/content/ContentStore.h"
#include "service/web/Patches.h"
#include "service/webnet/WebNetServers.h"

namespace service {
namespace {

constexpr const char* kAddress = "127.0.0.1";
constexpr const char* kLoginFrameStart = "\x02";
constexpr const char* kHttp2Start = "PRI ";
constexpr const char* kDnsStart = "\xFF";  // of the number that phones give their queries
/// Of their connections. Phones need descriptors, too.
constexpr size_t kMostBrowsers = 64;
constexpr int kLongestSilenceMs = 60'000;

/// The port of the last run when it is free, else another. None that the system gives to outgoing
/// connections: one of those could have it when the cloud comes back, and phones that run go on
/// asking there.
base::HeldPort choosePort(int64_t last) {
  constexpr uint16_t kFirstPort = 20'000;
  constexpr uint16_t kPorts = 12'000;
  const auto another = [] { return int64_t(kFirstPort + base::random().below(kPorts)); };
  int64_t port = last >= kFirstPort && last < kFirstPort + kPorts ? last : another();
  for (int tries = 100; tries > 0; --tries, port = another()) {
    try {
      base::HeldPort held(static_cast<uint16_t>(port));
      held.listen();  // at once, or another cloud that starts could still do so
      return held;
    } catch (const std::system_error&) {  // taken
    }
  }
  return base::HeldPort();
}

/// A key that is missing is made anew.
base::Deployment loadOrMake(const std::filesystem::path& path) {
  constexpr size_t kKeySize = 16;
  base::Deployment deployment = base::Deployment::load(path).value_or(base::Deployment());
  if (deployment.bytes("access.key").size() != kKeySize)
    deployment.setBytes("access.key", base::random().bytes(kKeySize));
  return deployment;
}

/// It ends with the program, also when that is killed.
base::File lock(const std::filesystem::path& path, base::FileMode mode) {
  auto opened = base::File::open(path, mode);
  if (!opened) throw std::runtime_error("cannot open " + path.string());
  if (::flock(opened->descriptor(), LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK) {
    return std::move(*opened);
  }
  throw std::runtime_error("another cloud is already running on " + path.string());
}

/// The secret is written last, so it shows that all the rest has been there.
void expectAll(const std::filesystem::path& folder) {
  if (!std::filesystem::exists(CloudServers::secretPath(folder))) return;
  expectDatabase(Cloud::databasePath(folder));
  expectDatabase(LoginServer::databasePath(CloudServers::loginFolder(folder)));
  // Else the cloud would begin an empty store, for instance where a disk is not mounted.
  const std::filesystem::path contents =
      ContentStore::wholeFolder(CloudServers::contentFolder(folder));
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

}  // namespace

std::filesystem::path HomeCloud::deploymentPath(const std::filesystem::path& folder) {
  return folder / "deployment";
}

HomeCloud::HomeCloud(const std::filesystem::path& folder)
    : folder_(privateFolder(folder)),
      lock_(lock(folder, base::FileMode::read)),
      fileLock_(lock(folder / "lock", base::FileMode::readWrite)),
      deployment_(loadOrMake(deploymentPath(folder))) {
  expectAll(folder);
  base::HeldPort held = choosePort(deployment_.number("upload.port"));
  port_ = held.port();
  CloudServers::describe(deployment_, kAddress, port_,
                         "http://" + std::string(kAddress) + ":" + std::to_string(port_));
  PatchShelf::describeKey(deployment_, PatchShelf(folder_).key());
  const LoginKeys loginKeys = LoginKeys::loadOrMake(CloudServers::loginFolder(folder));
  loginKeys.describe(deployment_, kAddress, port_);
  servers_ = std::make_unique<CloudServers>(folder, deployment_, loginKeys, base::Durable::machine);
  // Tickets end with the secret that signs them: phones ask for another sign-in by this.
  deployment_.setText(
      "home.id", base::toHex(base::sha1(base::readFile(CloudServers::secretPath(folder)).value())));
  addToWeb();
  browsers_ = std::make_unique<base::LoopbackServer>(
      std::bind_front(&HomeCloud::serveBrowser, this), std::move(held), kMostBrowsers);
  listenForPhones();
  save();
}

HomeCloud::~HomeCloud() {
  content().stopReading();  // else the rest waits for it
}

/// Contents and the servers of the web view. Simulations carry them in ways of their own.
void HomeCloud::addToWeb() {
  Web& web = servers_->web();
  const auto answer = std::bind_front(&Content::answer, &content());
  web.add(Content::kUploads, answer, std::bind_front(&Content::senderOf, &content()));
  for (const std::string_view place : Links::kContents) {
    web.addForBrowsers(std::string(place), answer);
  }
  webNet_ = std::make_unique<WebNetServers>(
      folder_, deployment_, WebNetServers::Origin{port_, std::bind_front(&Web::answer, &web)});
  for (const auto& [path, handler] : webNet_->handlers()) web.add(path, handler);
}

void HomeCloud::listenForPhones() {
  const Web& web = servers_->web();
  protocols_ = std::make_unique<PhoneProtocols>(
      access(), [&web](const auto& request, auto&) { return web.answer(request); },
      PhoneProtocols::Others{{kLoginFrameStart, std::bind_front(&LoginServer::serve, &login())},
                             {kHttp2Start, webNet_->proxy()},
                             {kDnsStart, webNet_->dns()}},
      std::bind_front(&Web::senderOf, &web));
  const auto listenIn = [&](const std::filesystem::path& sockets) {
    phones_ = std::make_unique<base::LoopbackServer>(
        std::bind_front(&PhoneProtocols::serve, protocols_.get()), sockets, port_);
    deployment_.setText("home.sockets", sockets);
  };
  try {
    listenIn(std::filesystem::absolute(folder_) / "sockets");
  } catch (const std::system_error& error) {
    // USB sticks and some network drives know no sockets. Empty when no folder is the user's alone.
    const QString own = QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation);
    base::logWarning("home", std::string(error.what()) + "; trying " + own.toStdString());
    if (own.isEmpty()) throw;
    listenIn(own.toStdString() + "/zelvar");
  }
}

/// Any program of this machine reaches the port, and nobody knows which.
void HomeCloud::serveBrowser(base::Connection& connection) {
  connection.setReadTimeout(kLongestSilenceMs);
  const auto answer = [&web = servers_->web()](const base::HttpRequest& request, auto&) {
    const bool isRead = request.method == "GET" || request.method == "HEAD";
    const bool isServed = isRead && web.isForBrowsers(request.path());
    return isServed ? web.answer(request) : base::HttpResponse{.status = 404};
  };
  const auto admitNoBody = [](const auto&, size_t) { return nullptr; };
  base::HttpServer::serve(answer, connection, admitNoBody);
}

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

}  // namespace service
