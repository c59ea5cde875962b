#include "service/home/HomeCloud.h"

#include <sys/file.h>

#include <system_error>

#include "base/Files.h"
#include "base/Log.h"
#include "base/RandomSource.h"
#include "service/account/KeptDatabase.h"
#include "service/content/ContentStore.h"
#include "service/web/Patches.h"
#include "service/webnet/WebNetServers.h"

namespace service {
namespace {

constexpr const char* kAddress = "127.0.0.1";

std::unique_ptr<base::HeldPort> tryPort(uint16_t port) {
  try {
    auto held = std::make_unique<base::HeldPort>(port, kAddress);
    held->listen();  // at once, or another cloud that starts could still do so
    return held;
  } catch (const std::system_error&) {
    return nullptr;
  }
}

/// The port of the last run when it is free, else another. None that the system gives to outgoing
/// connections: one of those could have it when the cloud comes back, and phones that run go on
/// asking there.
std::unique_ptr<base::HeldPort> choosePort(int64_t last) {
  constexpr uint16_t kFirstPort = 20'000;
  constexpr uint16_t kPorts = 12'000;
  const bool isOurs = last >= kFirstPort && last < kFirstPort + kPorts;
  auto held = isOurs ? tryPort(static_cast<uint16_t>(last)) : nullptr;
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

/// Without the sockets that a killed cloud has left. The folder itself stays: phones that run have
/// it open.
std::filesystem::path emptySockets(const std::filesystem::path& folder) {
  auto sockets = privateFolder(std::filesystem::absolute(folder) / "sockets");
  for (const auto& each : std::filesystem::directory_iterator(sockets)) {
    std::filesystem::remove(each);
  }
  return sockets;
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
  const auto held = choosePort(deployment_.number("upload.port"));
  const uint16_t port = held->port();
  CloudServers::describe(deployment_, kAddress, port,
                         "http://" + std::string(kAddress) + ":" + std::to_string(port));
  PatchShelf::describeKey(deployment_, PatchShelf(folder_).key());
  const LoginKeys loginKeys = LoginKeys::loadOrMake(CloudServers::loginFolder(folder));
  loginKeys.describe(deployment_, kAddress, port);
  servers_ = std::make_unique<CloudServers>(folder, deployment_, loginKeys, base::Durable::machine);
  port_ = std::make_unique<AccessPort>(
      access(), [this](const auto& request, auto& peer) { return answerHttp(request, peer); },
      std::move(*held), [this](base::Connection& connection) { login().serve(connection); },
      [this](const base::HttpRequest& head, base::Connection& body) {
        const Web& web = servers_->web();
        return web.serves(head.path()) ? web.expects(head) : content().expects(head, body);
      });
  listenForPhones();
  const auto page = [this](const base::HttpRequest& request) {
    const Web& web = servers_->web();
    return web.serves(request.path()) ? std::optional(web.answer(request)) : std::nullopt;
  };
  webNet_ = std::make_unique<WebNetServers>(folder, deployment_, WebNetServers::Origin{port, page});
  save();
}

HomeCloud::~HomeCloud() {
  content().stopReading();  // else the rest waits for it
}

void HomeCloud::listenForPhones() {
  deployment_.setText("home.sockets", "");
  try {
    const std::filesystem::path sockets = emptySockets(folder_);
    port_->listenIn(sockets);
    deployment_.setText("home.sockets", sockets);
  } catch (const std::system_error& error) {
    // USB sticks and some network drives know no sockets.
    base::logWarning("home", std::string("phones come to the ports: ") + error.what());
  }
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

std::optional<base::HttpResponse> HomeCloud::answerHttp(const base::HttpRequest& request,
                                                        base::Connection& connection) {
  const Web& web = servers_->web();
  return web.serves(request.path()) ? web.answer(request) : content().answer(request, connection);
}

}  // namespace service
