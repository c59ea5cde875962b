#include <gtest/gtest.h>

#include "base/Format.h"
#include "base/Simulation.h"
#include "base/Text.h"
#include "base/testing/Seeds.h"
#include "sdk/runtime/CXPHttpClient.h"
#include "sdk/runtime/CXPTaskIO.h"
#include "sdk/runtime/XpNetHelp.h"
#include "sdk/runtime/testing/RunOn.h"
#include "sdk/runtime/testing/SimulatedNetwork.h"

using namespace std::chrono_literals;
using runtime::SimulatedNetwork;
using Answer = SimulatedNetwork::Answer;

namespace {

class ResultListener final : public IHttpClientSink {
 public:
  std::vector<HttpResult> results;
  std::string body;
  void OnDownloadComplete(IHttpClient& client, HttpResult result) override {
    results.push_back(result);
    body = client.GetDownloadedBuffer();
  }
};

/// One server on a simulated network that sends back what was posted, in pieces.
class SimulatedHttp : public testing::Test {
 protected:
  explicit SimulatedHttp(uint64_t seed = 1) : machine(seed) {
    machine.call(service, [&] {
      for (const char* address : {"10.0.0.1", "10.0.0.2"}) {
        network->listen(address, 80, [&](auto peer) { serve(peer); });
      }
    });
    network->addHost("echo.example", {"10.0.0.9", "10.0.0.1"});
    machine.call(phone, [&] {
      network->join();
      owner = std::make_shared<CXPTaskBase>("owner");
      owner->Start();
      client = std::make_unique<CXPHttpClient>(owner);
      client->SetSink(listener);
    });
  }
  ~SimulatedHttp() override {
    on([&] { client = nullptr; });
    machine.kill(phone);
  }

  void on(const std::function<void()>& body) { runtime::runOn(machine, phone, owner, body); }
  /// The result, when there was exactly one.
  std::optional<HttpResult> post(const std::string& url, const std::string& body) {
    listener->results.clear();
    on([&] { EXPECT_TRUE(client->Upload(url, body)); });
    machine.runUntil([&] { return !listener->results.empty(); }, 1h);
    machine.runFor(1s);
    return listener->results.size() == 1 ? std::optional(listener->results[0]) : std::nullopt;
  }

  void serve(const std::shared_ptr<SimulatedNetwork::Peer>& peer) {
    ++connections;
    auto& open = peers[peer.get()] = {peer, ""};
    peer->onReceive = [this, &open](std::string_view bytes) {
      open.second += bytes;
      answer(open.second, *open.first);
    };
    peer->onClose = [this, key = peer.get()] { peers.erase(key); };
  }
  void answer(std::string& request, SimulatedNetwork::Peer& peer) {
    const size_t end = request.find("\r\n\r\n");
    if (end == std::string::npos) return;
    const size_t at = request.find("Content-Length: ") + 16;
    const size_t length = std::stoul(request.substr(at));
    if (request.size() < end + 4 + length) return;
    const std::string reply =
        base::format("HTTP/1.1 200 OK\r\nContent-Length: %zu\r\n\r\n", length) +
        request.substr(end + 4, length);
    request.clear();
    ++answers;
    for (size_t sent = 0; sent < reply.size();) {
      const size_t piece = 1 + machine.random().below(40);
      peer.send(std::string_view(reply).substr(sent, piece));
      sent += piece;
    }
  }

  base::Simulation machine;
  const std::shared_ptr<SimulatedNetwork> network = SimulatedNetwork::make();
  const base::Simulation::Program phone = machine.start("phone");
  const base::Simulation::Program service = machine.start("service");
  std::map<void*, std::pair<std::shared_ptr<SimulatedNetwork::Peer>, std::string>> peers;
  int connections = 0;
  int answers = 0;
  CScopePtr<CXPTaskBase> owner;
  const std::shared_ptr<ResultListener> listener = std::make_shared<ResultListener>();
  std::unique_ptr<CXPHttpClient> client;
};

TEST_F(SimulatedHttp, AnIdleConnectionIsKeptForTwoMinutes) {
  EXPECT_EQ(post("http://10.0.0.1/", "one"), HttpResult::success);
  machine.runFor(100s);
  EXPECT_EQ(post("http://10.0.0.1/", "two"), HttpResult::success);
  EXPECT_EQ(connections, 1);
  machine.runFor(130s);
  EXPECT_TRUE(peers.empty()) << "closed when idle";
  on([&] { EXPECT_EQ(client->GetDownloadedBuffer(), "two") << "the answer stays"; });
  EXPECT_EQ(post("http://10.0.0.1/", "three"), HttpResult::success);
  EXPECT_EQ(post("http://10.0.0.2/", "four"), HttpResult::success);
  EXPECT_EQ(connections, 3);
}

TEST_F(SimulatedHttp, TriesTheNextAddressAndGivesUpInTime) {
  EXPECT_EQ(post("http://echo.example/", "x"), HttpResult::success) << "the second address";

  on([&] {
    EXPECT_TRUE(
        client->HttpRequestToBuffer("/", 80, {"10.0.0.9", "10.0.0.2"}, HTTPMETHOD::post, "y"));
  });
  machine.runFor(1s);
  EXPECT_EQ(listener->results.back(), HttpResult::success);
  EXPECT_EQ(listener->body, "y");

  network->setConditions({Answer::silent});
  on([&] {
    client->CancelDownload();
    client->SetRequestTimeout(5s, 60s, 3);
  });
  const int64_t start = machine.clock().monotonicMs();
  EXPECT_EQ(post("http://echo.example/", "x"), HttpResult::noConnection);
  EXPECT_NEAR(static_cast<double>(machine.clock().monotonicMs() - start), 3 * 2 * 5000 + 1000, 50);
}

TEST_F(SimulatedHttp, AProxysAnswerDecides) {
  // Behind the proxy's address somebody replies with the next text of the script.
  std::vector<std::string> script, asked;
  machine.call(service, [&] {
    network->listen("10.0.0.5", 3128, [&](auto peer) {
      peers[peer.get()] = {peer, ""};
      peer->onReceive = [&, raw = peer.get()](std::string_view bytes) {
        asked.emplace_back(bytes);
        if (script.empty()) return;
        raw->send(script.front());
        script.erase(script.begin());
      };
    });
  });
  struct Report final : CXPITCPCnnSocketSink {
    std::vector<bool> results;
    void OnConnected(bool ok, CXPITCPCnnSocket&, bool) override { results.push_back(ok); }
  };
  const std::string refused = "HTTP/1.1 407 No\r\n\r\n", greeting("\5\0", 2);
  const struct {
    const char* what;
    XPProxy proxy;
    std::vector<std::string> script;
    bool ok;
    size_t questions;
  } cases[] = {
      {"accepts", {XPProxyType::http, "", 0, "", ""}, {"HTTP/1.0 200 \r\n\r\n"}, true, 1},
      {"wants a password that we lack", {XPProxyType::http}, {refused}, false, 1},
      {"wants another password",
       {XPProxyType::http, "", 0, "me", "x"},
       {refused, refused},
       false,
       2},
      {"refuses", {XPProxyType::http, "", 0, "me", "x"}, {"HTTP/1.1 403 No\r\n\r\n"}, false, 1},
      {"speaks no HTTP", {XPProxyType::http}, {"200\r\n\r\n"}, false, 1},
      {"never ends its reply", {XPProxyType::http}, {"HTTP/1.1 200 OK\r\n"}, false, 1},
      {"SOCKS, accepts",
       {XPProxyType::socks5},
       {greeting, std::string("\5\0\0\1\0\0\0\0\0\0", 10)},
       true,
       2},
      {"SOCKS, refuses",
       {XPProxyType::socks5},
       {greeting, "\5\5" + std::string("\0\1\0\0\0\0\0\0", 8)},
       false,
       2},
      {"SOCKS, wants another method", {XPProxyType::socks5}, {"\5\xFF"}, false, 1},
      {"SOCKS, a password that is too long",
       {XPProxyType::socks5, "", 0, "me", std::string(256, 'x')},
       {"\5\2"},
       false,
       1},
  };
  CScopePtr<CXPTaskIO> io;
  on([&] {
    io = std::make_shared<CXPTaskIO>("io");
    io->Start();
  });
  for (const auto& each : cases) {
    asked.clear();
    script = each.script;
    XPProxy proxy = each.proxy;
    proxy.host = "10.0.0.5";
    proxy.port = 3128;
    Report report;
    std::unique_ptr<CXPITCPCnnSocket> socket;
    on([&] {
      CXPTaskBase::PushTask(io, CScopeCall([&] {
                              socket = XPCreateProxyCnnTCPSocket(proxy);
                              socket->SetSink(&report);
                              EXPECT_TRUE(socket->Connect("10.1.2.3", 80, 5s));
                            }));
    });
    machine.runFor(30s);
    EXPECT_EQ(report.results, std::vector{each.ok}) << each.what;
    EXPECT_EQ(asked.size(), each.questions) << each.what;
    if (each.proxy.type == XPProxyType::http) {
      const std::string end =
          "Accept: */*\r\nContent-Type: text/html\r\nProxy-Connection: Keep-Alive\r\n"
          "Content-length: 0\r\n\r\n";
      const std::string start = "CONNECT 10.1.2.3:80 HTTP/1.1\r\nHost: 10.1.2.3:80\r\n";
      EXPECT_EQ(asked.front(), start + end);
      EXPECT_EQ(asked.back(), each.questions == 1
                                  ? start + end
                                  : start + "Proxy-Authorization: Basic bWU6eA==\r\n" + end);
    }
    if (std::string(each.what) == "SOCKS, accepts") {
      EXPECT_EQ(base::toHex(asked[0] + asked[1]),
                "050100"
                "050100010a0102030050");
    }
    on([&] { CXPTaskBase::PushTask(io, CScopeCall([&] { socket = nullptr; })); });
    machine.runFor(1s);
  }
}

class HttpHistory : public SimulatedHttp, public testing::WithParamInterface<int> {
 protected:
  HttpHistory() : SimulatedHttp(static_cast<uint64_t>(GetParam())) {}

  bool calm = false;
  uint64_t below(uint64_t limit) { return machine.random().below(limit); }

  /// Changes the network's mind now and then while requests run.
  void stir() {
    if (calm) return;
    const Answer answers[] = {Answer::accept, Answer::accept, Answer::accept,
                              Answer::refuse, Answer::silent, Answer::offline};
    if (below(4) == 0) network->cut();
    network->setConditions({answers[below(6)], base::Millis(below(500))});
    machine.post(service, [this] {
      base::Executor::current()->postAfter(base::Millis(below(20'000)), [this] { stir(); });
    });
  }
};

TEST_P(HttpHistory, EveryRequestEndsOnceAndWithItsOwnAnswer) {
  on([&] { client->SetRequestTimeout(5s, 10s, 3); });
  stir();
  for (int i = 0; i < 40; ++i) {
    const std::string body = "request " + std::to_string(i);
    const auto result = post("http://10.0.0." + std::to_string(1 + i % 2) + "/", body);
    ASSERT_TRUE(result) << "request " << i << " ended " << listener->results.size() << " times";
    EXPECT_TRUE(*result != HttpResult::success || listener->body == body) << listener->body;
    // Often exactly as long as it takes until the idle client ends its task.
    const base::Millis pauses[] = {0s, 0s, 1s, 119s, base::Millis(below(200'000))};
    machine.runFor(pauses[below(5)]);
    if (below(5) == 0) {
      on([&] {
        client->Upload("http://10.0.0.1/", "cancelled");
        client->CancelDownload();
      });
    }
  }
  calm = true;
  network->setConditions({Answer::accept});
  EXPECT_EQ(post("http://10.0.0.1/", "at last"), HttpResult::success);
}

INSTANTIATE_TEST_SUITE_P(Seeds, HttpHistory, base::testing::eachSeed(20));

}  // namespace
