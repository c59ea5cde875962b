#include "service/simulated/SimulatedHome.h"

#include "base/Bytes.h"
#include "base/Executor.h"
#include "base/Files.h"
#include "base/Text.h"
#include "sdk/transfer/download/testing/InProcessDownloads.h"
#include "sdk/transfer/upload/testing/InProcessUploads.h"
#include "service/login/LoginPaths.h"
#include "service/simulated/InProcessWeb.h"

namespace service {
namespace {

constexpr const char* kAddress = "10.0.0.1";
constexpr uint16_t kPort = 8000;
constexpr const char* kFixedKey = "sixteen byte key";
constexpr std::string_view kMagic("qel\0", 4);

/// Making keys takes real time, so all clouds of a test program share small ones.
const LoginKeys& loginKeys() {
  static const LoginKeys keys = LoginKeys::generate(1024);
  return keys;
}

base::HttpRequest readHead(std::string_view head) {
  base::HttpRequest request;
  const std::vector<std::string_view> lines = base::split(head, '\n');
  const std::vector<std::string_view> words = base::split(lines.front(), ' ');
  request.method = words.front();
  request.target = words.size() > 1 ? words[1] : "";
  for (const std::string_view line : lines) {
    const size_t colon = line.find(':');
    if (colon == std::string_view::npos) continue;
    request.headers.emplace(base::trim(line.substr(0, colon)), base::trim(line.substr(colon + 1)));
  }
  return request;
}

}  // namespace

SimulatedHome::Faults::Faults(CloudServers& servers, const std::string& ticketSecret)
    : access(servers.cloud(), servers.access(), {kFixedKey, ticketSecret}),
      login(servers.login(), loginKeys(), ticketSecret) {}

/// One connection: packets of the long connection, packets in posts, or login frames.
class SimulatedHome::Line : public std::enable_shared_from_this<Line> {
 public:
  Line(std::shared_ptr<CloudServers> servers, std::shared_ptr<Faults> faults,
       std::shared_ptr<runtime::SimulatedNetwork::Peer> peer)
      : servers_(std::move(servers)), faults_(std::move(faults)), peer_(std::move(peer)) {}

  void start() {
    // The connection keeps itself until it ends.
    peer_->onReceive = [self = shared_from_this()](std::string_view bytes) {
      self->arrived_ += bytes;
      while (self->peer_ && self->takeOne()) {
      }
    };
    peer_->onClose = [self = shared_from_this()] { self->end(); };
    client_->push = [weak = weak_from_this()](const std::string& packet) {
      const auto self = weak.lock();
      if (self && self->peer_) self->peer_->send(packet);
    };
  }
  /// Lets go of the peer, and so of itself. Null when it has done so before.
  std::shared_ptr<runtime::SimulatedNetwork::Peer> release() {
    const auto self = shared_from_this();
    if (peer_) {
      peer_->onReceive = nullptr;
      peer_->onClose = nullptr;
    }
    return std::exchange(peer_, nullptr);
  }

 private:
  /// False when more has to come first.
  bool takeOne() {
    if (arrived_.size() < 8) return false;
    if (const auto size = LoginServer::frameSize(arrived_)) return takeLoginFrame(*size);
    if (!arrived_.starts_with(kMagic)) return takeHttp();
    const auto size =
        base::ByteReader::numberAt<uint32_t>(arrived_.data() + 4, base::ByteOrder::big);
    if (arrived_.size() < size) return false;
    answerPacket(take(size));
    return true;
  }
  bool takeLoginFrame(size_t size) {
    if (arrived_.size() < size) return false;
    const LoginReply reply = faults_->login.answer(take(size));
    if (!reply.bytes.empty()) peer_->send(reply.bytes);
    if (reply.closes) end();
    return true;
  }
  bool takeHttp() {
    const size_t headSize = arrived_.find("\r\n\r\n") + 4;
    if (headSize == std::string::npos + 4) return false;
    base::HttpRequest request = readHead(std::string_view(arrived_).substr(0, headSize));
    const size_t size = base::toNumber<size_t>(request.header("Content-Length")).value_or(0);
    if (arrived_.size() < headSize + size) return false;
    request.body = take(headSize + size).substr(headSize);
    if (request.method != "POST" || !request.body.starts_with(kMagic)) {
      peer_->send(toBytes(servers_->web().answer(request)));
      return true;
    }
    client_->isHttp = true;
    client_->push = nullptr;
    answerPacket(request.body);
    return true;
  }
  std::string take(size_t size) {
    std::string bytes = arrived_.substr(0, size);
    arrived_.erase(0, size);
    return bytes;
  }

  void answerPacket(const std::string& packet) {
    faults_->access.answer(
        client_, packet, [self = shared_from_this()](const auto& reply) { self->deliver(reply); });
  }
  void deliver(const service::AccessReply& reply) {
    if (!peer_) return;
    peer_->send(client_->isHttp ? toBytes(base::HttpResponse{200, {}, reply.bytes}) : reply.bytes);
    if (reply.closes) end();
  }
  void end() {
    if (const auto peer = release()) peer->close();
  }

  const std::shared_ptr<CloudServers> servers_;
  const std::shared_ptr<Faults> faults_;
  std::shared_ptr<runtime::SimulatedNetwork::Peer> peer_;
  const std::shared_ptr<service::AccessClient> client_ = std::make_shared<service::AccessClient>();
  std::string arrived_;
};

/// Finds the present run of the cloud for each request. What was under way when the cloud was
/// killed has met the run before.
class SimulatedHome::Uploads final : public UploadTransport {
 public:
  Uploads(const SimulatedHome& home, unsigned faults) : home_(home), faults_(faults) {}

  void MultiFormPostEx(UploadRequest request) override {
    if (home_.servers_) return current().MultiFormPostEx(std::move(request));
    base::globalExecutor()->postAfter(base::Millis(50), [request = std::move(request)] {
      request.completion(20'007, "refused", "");
    });
  }
  void Stop(const std::string& taskID) override {
    for (const auto& each : runs_) each.second->Stop(taskID);
  }
  int postReport(const std::string&, const std::string&) override { return 200; }

 private:
  InProcessUploads& current() {
    auto& run = runs_[home_.servers_];
    if (!run) {
      run = std::make_unique<InProcessUploads>(home_.servers_->content(),
                                               InProcessUploads::Conditions{.faults = faults_});
    }
    return *run;
  }

  const SimulatedHome& home_;
  const unsigned faults_;
  std::map<std::shared_ptr<CloudServers>, std::unique_ptr<InProcessUploads>> runs_;
};

/// The same for downloads.
class SimulatedHome::Downloads final : public platform::HttpTransport {
 public:
  Downloads(const SimulatedHome& home, unsigned faults) : home_(home), faults_(faults) { follow(); }

  std::shared_ptr<platform::HttpCall> start(const platform::HttpRequest& request,
                                            platform::HttpEvents events,
                                            const platform::Queue& queue) override {
    const auto servers = home_.servers_;
    const QString path = '/' + request.url.section('?', 0, 0).section('/', 3);
    if (servers && servers->web().serves(path.toStdString())) {
      return callWeb({servers, &servers->web()}, request, std::move(events), queue);
    }
    platform::HttpRequest sent = request;
    if (home_.servers_) {
      follow();
    } else {
      sent.connectTo = kNobody;
    }
    return runs_.back().second->start(sent, std::move(events), queue);
  }

 private:
  void follow() {
    if (!runs_.empty() && runs_.back().first == home_.servers_) return;
    runs_.emplace_back(home_.servers_, std::make_unique<InProcessDownloads>(
                                           home_.servers_->content(),
                                           InProcessDownloads::Conditions{.faults = faults_,
                                                                          .deadAddress = kNobody}));
  }

  inline static const QString kNobody = QStringLiteral("10.0.0.9");
  const SimulatedHome& home_;
  const unsigned faults_;
  std::vector<std::pair<std::shared_ptr<CloudServers>, std::unique_ptr<InProcessDownloads>>> runs_;
};

SimulatedHome::SimulatedHome(base::Simulation& machine,
                             std::shared_ptr<runtime::SimulatedNetwork> network)
    : machine_(machine), network_(std::move(network)) {
  start();
}

SimulatedHome::~SimulatedHome() {
  kill();
}

void SimulatedHome::start() {
  program_ = machine_.start("cloud");
  machine_.call(program_, [this] {
    servers_ = std::make_shared<CloudServers>(folder_.path(), deployment(), loginKeys(),
                                              base::Durable::process);
    if (password_.isNull()) {
      password_ = AuthexRandPasswd(10);
      servers_->login().addAccount({.uin = kUser, .phone = kPhone, .nickname = "Ada"}, password_);
    }
    faults_ = std::make_shared<Faults>(
        *servers_, base::readFile(CloudServers::secretPath(folder_.path())).value());
    servers_->web().add(kLoginProxyPath, [faults = faults_](const base::HttpRequest& request) {
      const std::string reply = faults->login.answer(request.body).bytes;
      return base::HttpResponse{reply.empty() ? 504 : 200, {}, reply};
    });
    network_->listen(kAddress, kPort, [this, servers = servers_, faults = faults_](auto peer) {
      const auto line = std::make_shared<Line>(servers, faults, std::move(peer));
      std::erase_if(lines_, [](const auto& known) { return known.expired(); });
      lines_.push_back(line);
      line->start();
    });
  });
}

void SimulatedHome::kill() {
  if (!servers_) return;
  network_->stopListening(kAddress, kPort);
  network_->cut(kAddress);
  machine_.kill(program_);
  // A dead program does not hear that its connections have ended.
  for (const auto& known : std::exchange(lines_, {})) {
    if (const auto line = known.lock()) line->release();
  }
  servers_ = nullptr;
  faults_ = nullptr;
}

void SimulatedHome::copyCloud(const std::filesystem::path& from, const std::filesystem::path& to) {
  kill();
  std::filesystem::remove_all(to);
  std::filesystem::copy(from, to, std::filesystem::copy_options::recursive);
  start();
}

base::Deployment SimulatedHome::deployment() {
  base::Deployment settings;
  settings.setBytes("access.key", kFixedKey);
  CloudServers::describe(settings, kAddress, kPort, "https://cloud.test");
  loginKeys().describe(settings, kAddress, kPort);
  return settings;
}

std::string SimulatedHome::authorise(uint64_t user) const {
  return servers_ ? servers_->access().authorise(user) : "";
}

std::shared_ptr<UploadTransport> SimulatedHome::uploads(unsigned faults) {
  return std::make_shared<Uploads>(*this, faults);
}

std::shared_ptr<platform::HttpTransport> SimulatedHome::downloads(unsigned faults) {
  return std::make_shared<Downloads>(*this, faults);
}

}  // namespace service
