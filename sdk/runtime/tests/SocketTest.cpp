#include <gtest/gtest.h>
#include <poll.h>

#include <deque>
#include <random>
#include <thread>

#include "base/Bytes.h"
#include "base/Format.h"
#include "base/Simulation.h"
#include "base/Wait.h"
#include "base/net/LoopbackServer.h"
#include "sdk/runtime/CXPTaskIO.h"
#include "sdk/runtime/XpNetHelp.h"
#include "sdk/runtime/connect/CXPReverseTCPCnnSocket.h"
#include "sdk/runtime/testing/RunOn.h"
#include "sdk/runtime/testing/SimulatedNetwork.h"

using namespace std::chrono_literals;
using runtime::SimulatedNetwork;

namespace {

constexpr uint32_t kHead = 4;

std::string packetOf(uint32_t size, uint32_t seed) {
  base::ByteWriter writer;
  writer.write<uint32_t>(size);
  std::string packet = std::move(writer).bytes();
  packet.resize(size, static_cast<char>(seed));
  return packet;
}

std::optional<uint32_t> lengthOf(std::string_view head) {
  return base::ByteReader(head).read<uint32_t>();
}

/// A packet socket that writes down what it is told.
class Line final : public CXPICombineTCPSocketSink, public std::enable_shared_from_this<Line> {
 public:
  std::unique_ptr<CXPCombineTCPSocket> socket;
  std::vector<std::string> received;
  int writable = 0;
  std::vector<int> closed;
  std::function<void()> then = [] {};

  void open(int64_t descriptor, uint32_t bufferSize = 64) {
    socket = XPCreateCombineTCPSocket();
    socket->SetSink(weak_from_this());
    EXPECT_TRUE(socket->SetCombineInfo(kHead, lengthOf, bufferSize));
    EXPECT_TRUE(socket->Attach(descriptor));
  }
  void connect(const std::string& host, uint16_t port) {
    const int64_t descriptor = xpsocket_create6(XPTransport::tcp, false, kPhoneIPv4);
    const int error = xpsocket_connect(descriptor, host, port);
    if (error != 0) {
      closed.push_back(error);
      xpsocket_close(descriptor);
      return;
    }
    open(descriptor);
  }

  void OnRecv(std::string_view packet, CXPCombineTCPSocket&) override {
    received.emplace_back(packet);
    then();
  }
  void OnSend(CXPCombineTCPSocket&) override {
    ++writable;
    then();
  }
  void OnClose(CXPCombineTCPSocket& from) override {
    closed.push_back(from.LastError());
    then();
  }
};

/// Real sockets against a server on loopback.
class RealSockets : public testing::Test {
 protected:
  RealSockets() { task->Start(); }
  ~RealSockets() override {
    on([this] { line = nullptr; });
    task->Stop();
  }
  void on(const std::function<void()>& body) { CXPTaskBase::RunAndWait(task, task, body); }
  bool eventually(const std::function<bool()>& condition) {
    for (int i = 0; i < 3000; ++i) {
      bool holds = false;
      on([&] { holds = condition(); });
      if (holds) return true;
      base::pause(3ms);
    }
    return false;
  }

  const CScopePtr<CXPTaskIO> task = std::make_shared<CXPTaskIO>("io");
  std::shared_ptr<Line> line = std::make_shared<Line>();
};

/// Sends back each packet that arrives, in order, whatever the socket takes at once.
class Echo final : public CXPICombineTCPSocketSink {
 public:
  void OnRecv(std::string_view packet, CXPCombineTCPSocket& socket) override {
    waiting_.emplace_back(packet);
    flush(socket);
  }
  void OnSend(CXPCombineTCPSocket& socket) override { flush(socket); }

 private:
  void flush(CXPCombineTCPSocket& socket) {
    while (!waiting_.empty() && socket.Send(waiting_.front()) > 0) waiting_.pop_front();
  }
  std::deque<std::string> waiting_;
};

TEST_F(RealSockets, TenThousandPacketsArriveWholeHoweverTheyAreCut) {
  constexpr uint32_t kPackets = 10'000;
  std::mt19937 chance(11);
  const auto upTo = [&](uint32_t most) { return chance() % (most + 1); };
  std::string sent;
  for (uint32_t i = 0; i < kPackets; ++i) {
    // Mostly small ones, some of every size up to the largest allowed.
    const uint32_t size = i % 200 == 0 ? upTo(CXPCombineTCPSocket::kMaxPacket - 1) : upTo(3000);
    sent += packetOf(std::max(size, i == 200 ? CXPCombineTCPSocket::kMaxPacket - 1 : kHead), i);
  }

  base::Signal over;
  std::string back;
  base::LoopbackServer server([&](base::Connection& connection) {
    std::thread writer([&] {
      for (size_t at = 0; at < sent.size();) {
        const size_t piece = chance() % 3 == 0 ? 1 + chance() % 7 : 1 + chance() % 200'000;
        connection.write(std::string_view(sent).substr(at, piece));
        at += piece;
      }
    });
    while (back.size() < sent.size()) {
      const std::string bytes = connection.readSome(1 << 20);
      if (bytes.empty()) break;
      back += bytes;
    }
    writer.join();
    over.raise();
  });

  const auto echo = std::make_shared<Echo>();
  std::unique_ptr<CXPCombineTCPSocket> socket;
  on([&] {
    line->connect("127.0.0.1", server.port());
    line->socket->SetSink(echo);
  });
  EXPECT_TRUE(over.wait(60s));
  EXPECT_TRUE(back == sent);
}

TEST_F(RealSockets, TellsTheEndOnceWithThePhonesNumber) {
  base::LoopbackServer server([&](base::Connection& connection) {
    const auto order = connection.read(1);
    if (order == "r") return connection.reset();
    connection.write(packetOf(10, 'x'));
  });
  const base::HeldPort unused;
  const struct {
    const char* order;
    uint16_t port;
    size_t packets;
    int error;
  } cases[] = {{"r", server.port(), 0, 54}, {"e", server.port(), 1, 0}, {"", unused.port(), 0, 61}};
  for (const auto& each : cases) {
    on([&] {
      line = std::make_shared<Line>();
      line->connect("127.0.0.1", each.port);
      if (line->socket) line->socket->Send(each.order);
    });
    EXPECT_TRUE(eventually([&] { return !line->closed.empty(); }));
    base::pause(5ms);
    on([&] {
      EXPECT_EQ(line->closed, std::vector{each.error});
      EXPECT_EQ(line->received.size(), each.packets);
      EXPECT_EQ(line->socket->NativeSocket(), -1);
    });
  }
}

TEST_F(RealSockets, BreaksOffWhenThePeerTakesNothing) {
  base::Signal over;
  base::LoopbackServer server([&](base::Connection&) { over.wait(60s); });
  on([&] {
    line->connect("127.0.0.1", server.port());
    EXPECT_TRUE(xpsocket_setacktimeout(line->socket->NativeSocket(), 200));
    line->then = [this] {
      while (line->closed.empty() && line->socket->Send(std::string(1 << 18, 'x')) != 0) {
      }
    };
  });
  EXPECT_TRUE(eventually([&] { return !line->closed.empty(); }));
  on([&] { EXPECT_EQ(line->closed, std::vector{60}); });
  over.raise();
}

TEST_F(RealSockets, TellsWhyItBrokeWhenASendFindsOutFirst) {
  base::Signal over;
  base::LoopbackServer server([&](base::Connection&) { over.wait(60s); });
  on([&] {
    line->connect("127.0.0.1", server.port());
    EXPECT_TRUE(xpsocket_setacktimeout(line->socket->NativeSocket(), 200));
    while (line->socket->Send(std::string(1 << 18, 'x')) != 0) {
    }
    pollfd broken{.fd = static_cast<int>(line->socket->NativeSocket()), .events = 0, .revents = 0};
    EXPECT_EQ(poll(&broken, 1, 60'000), 1);
    EXPECT_EQ(line->socket->Send("late"), 0U);
  });
  EXPECT_TRUE(eventually([&] { return !line->closed.empty(); }));
  on([&] { EXPECT_EQ(line->closed, std::vector{60}); });
  over.raise();
}

TEST_F(RealSockets, FindsALocalNameOfBothFamilies) {
  base::LoopbackServer server([](base::Connection& connection) { connection.readSome(); });
  on([&] { line->connect("localhost", server.port()); });
  EXPECT_TRUE(eventually([&] { return line->writable > 0; }));
  on([&] {
    EXPECT_EQ(xpnet_iptostr6(line->socket->GetPeerName()), "127.0.0.1");
    EXPECT_EQ(line->socket->GetPeerName().port(), server.port());
  });
}

/// The rest runs on a simulated network.
class SimulatedSockets : public testing::Test {
 protected:
  SimulatedSockets() {
    machine.call(phone, [&] {
      network->join();
      task = std::make_shared<CXPTaskIO>("io");
      task->Start();
    });
  }
  ~SimulatedSockets() override { machine.kill(phone); }
  void on(const std::function<void()>& body) { runtime::runOn(machine, phone, task, body); }
  void listen(SimulatedNetwork::Accept accept) {
    machine.call(service, [&] { network->listen("10.0.0.1", 80, accept); });
  }
  int64_t now() const { return machine.clock().monotonicMs(); }

  base::Simulation machine{3};
  const std::shared_ptr<SimulatedNetwork> network = SimulatedNetwork::make();
  const base::Simulation::Program phone = machine.start("phone");
  const base::Simulation::Program service = machine.start("service");
  CScopePtr<CXPTaskIO> task;
  std::shared_ptr<SimulatedNetwork::Peer> peer;
  const std::shared_ptr<Line> line = std::make_shared<Line>();
};

/// What a connecting socket reported, and after how long.
class Attempt final : public CXPITCPCnnSocketSink {
 public:
  std::vector<std::string> reports;
  std::unique_ptr<CXPITCPCnnSocket> socket;
  int64_t descriptor = -1;

  bool start(std::unique_ptr<CXPITCPCnnSocket> with, const std::string& host) {
    socket = std::move(with);
    socket->SetSink(this);
    return socket->Connect(host, 80, 5s);
  }
  void OnConnected(bool ok, CXPITCPCnnSocket& from, bool closed) override {
    reports.push_back(base::format("%d %d at %lld", ok, closed,
                                   static_cast<long long>(base::clock().monotonicMs())));
    if (ok) descriptor = from.Detach();
    socket = nullptr;  // allowed here
  }
};

TEST_F(SimulatedSockets, AnAttemptToConnectIsReportedOnce) {
  listen([&](auto connection) { peer = connection; });
  network->addHost("access.example", {"10.0.0.1"});
  using Answer = SimulatedNetwork::Answer;
  const struct {
    const char* host;
    Answer answer;
    bool started;
    std::vector<std::string> reports;
  } cases[] = {
      {"10.0.0.1", Answer::accept, true, {"1 0 at 40"}},
      {"access.example", Answer::accept, true, {"1 0 at 40"}},
      {"10.0.0.2", Answer::accept, true, {"0 1 at 40"}},  // nobody listens there
      {"10.0.0.1", Answer::refuse, true, {"0 1 at 40"}},
      {"10.0.0.1", Answer::silent, true, {"0 0 at 5000"}},
      {"10.0.0.1", Answer::offline, false, {}},
      {"unknown.example", Answer::accept, false, {}},
  };
  for (const auto& each : cases) {
    network->setConditions({each.answer});
    Attempt attempt;
    const int64_t start = now();
    on([&] { EXPECT_EQ(attempt.start(XPCreateNoneProxyCnnTCPSocket(), each.host), each.started); });
    machine.runFor(10s);
    std::vector<std::string> reports = each.reports;
    for (auto& report : reports) {
      const size_t number = report.rfind(' ') + 1;
      report = report.substr(0, number) + std::to_string(std::stoll(report.substr(number)) + start);
    }
    EXPECT_EQ(attempt.reports, reports) << each.host;
    on([&] { xpsocket_close(attempt.descriptor); });
  }
}

TEST_F(SimulatedSockets, ACreatorsConnectionIsTakenUnlessItIsAnOldOne) {
  struct Creator final : CXPIReverseTcpSocketCreater {
    void Request(const std::string&, uint16_t, uint32_t given,
                 std::weak_ptr<CXPIReverseTcpSocketCreaterSink> asker, base::Millis) override {
      cookie = given;
      sink = std::move(asker);
    }
    void Cancel(uint32_t) override {}
    void deliver(int64_t descriptor, uint32_t number) const {
      if (const auto asker = sink.lock()) asker->OnCreatReverseTcpSocket(true, descriptor, number);
    }
    uint32_t cookie = 0;
    std::weak_ptr<CXPIReverseTcpSocketCreaterSink> sink;
  };
  const auto creator = std::make_shared<Creator>();
  Attempt attempt;
  int64_t descriptor = -1;
  on([&] {
    EXPECT_TRUE(attempt.start(XPCreateReverseCnnTCPSocket(creator, task), "10.0.0.1"));
    creator->deliver(xpsocket_create(XPTransport::tcp), creator->cookie + 1);
    EXPECT_EQ(attempt.reports.size(), 0u);
    descriptor = xpsocket_create(XPTransport::tcp);
    creator->deliver(descriptor, creator->cookie);
    EXPECT_EQ(attempt.reports.size(), 1u);
    EXPECT_EQ(attempt.descriptor, descriptor);
    xpsocket_close(descriptor);
  });
}

TEST_F(SimulatedSockets, PacketsWaitForABetterNetworkAndKeepTheirOrder) {
  std::string heard;
  listen([&](auto connection) {
    peer = connection;
    peer->onReceive = [&](std::string_view bytes) { heard += bytes; };
  });
  on([&] { line->connect("10.0.0.1", 80); });
  machine.runFor(1s);
  EXPECT_EQ(line->writable, 1);
  on([&] { line->socket->Send("slow "); });
  network->setConditions("10.0.0.1", {SimulatedNetwork::Answer::silent});
  on([&] { line->socket->Send("silent "); });
  machine.runFor(10s);
  EXPECT_EQ(heard, "");
  network->setConditions("10.0.0.1", {SimulatedNetwork::Answer::accept, 1ms});
  on([&] { line->socket->Send("quick"); });
  machine.runFor(1s);
  EXPECT_EQ(heard, "slow silent quick");

  network->cut("10.0.0.1");
  machine.runFor(1s);
  EXPECT_EQ(line->closed, std::vector{54});
  on([&] { line->socket = nullptr; });
}

TEST_F(SimulatedSockets, AMalformedOrOversizedPacketEndsTheConnection) {
  listen([&](auto connection) { peer = connection; });
  for (const uint32_t size : {0u, kHead - 1, CXPCombineTCPSocket::kMaxPacket}) {
    line->closed.clear();
    on([&] { line->connect("10.0.0.1", 80); });
    machine.runFor(1s);
    base::ByteWriter head;
    machine.call(service, [&] { peer->send(head.write<uint32_t>(size).bytes()); });
    machine.runFor(1s);
    EXPECT_EQ(line->closed.size(), 1u) << size;
  }
  EXPECT_TRUE(line->received.empty());

  on([&] {
    line->connect("10.0.0.1", 80);
    EXPECT_EQ(line->socket->Send(std::string(CXPCombineTCPSocket::kMaxPacket, 'x')), 0u);
    EXPECT_FALSE(line->socket->SetCombineInfo(0, lengthOf, 10));
    EXPECT_FALSE(line->socket->SetCombineInfo(11, lengthOf, 10));
    line->socket = nullptr;
  });
}

TEST_F(SimulatedSockets, ASinkMayDestroyTheSocketInEveryCall) {
  listen([&](auto connection) {
    peer = connection;
    peer->send(packetOf(20, 1) + packetOf(20, 2));
  });
  for (const char* when : {"writable", "packet", "close"}) {
    on([&] {
      line->received.clear();
      line->then = [&, when] {
        const bool reached =
            *when == 'w' || (*when == 'p' && !line->received.empty()) || !line->closed.empty();
        if (reached) line->socket = nullptr;
      };
      line->connect("10.0.0.1", 80);
    });
    machine.runFor(1s);
    if (*when == 'c') machine.call(service, [&] { peer->reset(); });
    machine.runFor(1s);
    EXPECT_EQ(line->socket, nullptr) << when;
    EXPECT_EQ(line->received.size(), *when == 'w' ? 0u : *when == 'p' ? 1u : 2u);
  }
}

TEST_F(SimulatedSockets, AKilledProgramBreaksItsConnectionsOff) {
  bool ended = false;
  listen([&](auto connection) {
    peer = connection;
    peer->onClose = [&] { ended = true; };
  });
  on([&] { line->connect("10.0.0.1", 80); });
  machine.runFor(1s);
  ASSERT_TRUE(peer);
  machine.kill(phone);
  machine.runFor(1s);
  EXPECT_TRUE(ended);
}

}  // namespace
