#include "platform/net/AsyncSocket.h"

#include <gtest/gtest.h>

#include "base/Simulation.h"
#include "base/Wait.h"
#include "base/net/LoopbackServer.h"
#include "platform/net/NetworkFacts.h"
#include "sdk/runtime/testing/SimulatedNetwork.h"

namespace platform {
namespace {

/// Writes down what it hears.
struct Listener : AsyncSocketDelegate {
  void didConnectToHost(const QString&, uint16_t) override { add("connected"); }
  void didWriteData(int64_t tag) override { add("wrote " + std::to_string(tag)); }
  void didReadData(const QByteArray& data, int64_t tag) override {
    add(std::to_string(tag) + "=" + data.toStdString());
    hasRead.raise();
  }
  void didDisconnect(const Error& error) override {
    add("end " + std::to_string(error.code));
    ended.raise();
  }
  void add(const std::string& word) { heard += heard.empty() ? word : ", " + word; }

  std::string heard;  // on its queue only
  base::Signal hasRead;
  base::Signal ended;
};

class AsyncSocketTest : public ::testing::Test {
 protected:
  std::string heard() {
    EXPECT_TRUE(listener_->ended.wait(base::Millis(20'000)));
    std::string result;
    queue_.sync([&] { result = listener_->heard; });
    return result;
  }

  const Queue queue_{QStringLiteral("login")};
  const std::shared_ptr<Listener> listener_ = std::make_shared<Listener>();
  AsyncSocket socket_{listener_, queue_};
};

TEST_F(AsyncSocketTest, ReadsExactLengthsAskedForBeforeItStands) {
  const base::LoopbackServer server([](base::Connection& peer) {
    const auto frame = peer.read(5);
    peer.write("he");
    peer.write("adbo" + frame.value_or("?"));
  });
  EXPECT_TRUE(socket_.connectToHost(QStringLiteral("127.0.0.1"), server.port(), 10));
  EXPECT_FALSE(socket_.connectToHost(QStringLiteral("127.0.0.1"), server.port(), 10));
  socket_.readDataToLength(4, 10, 1);
  socket_.readDataToLength(7, 10, 2);
  socket_.readDataToLength(1, 10, 3);
  socket_.writeData("frame", 10, 9);
  EXPECT_EQ(heard(), "connected, wrote 9, 1=head, 2=boframe, end 0");
  EXPECT_FALSE(socket_.isConnected());
}

TEST_F(AsyncSocketTest, FailuresHaveThePhonesNumbers) {
  const base::HeldPort closed;
  socket_.connectToHost(QStringLiteral("127.0.0.1"), closed.port(), 10);
  EXPECT_EQ(heard(), "end 61");

  const base::LoopbackServer silent([](base::Connection& peer) { peer.readSome(); });
  const auto second = std::make_shared<Listener>();
  AsyncSocket socket(second, queue_);
  socket.connectToHost(QStringLiteral("127.0.0.1"), silent.port(), 10);
  socket.readDataToLength(1, 0.05, 1);
  EXPECT_TRUE(second->ended.wait(base::Millis(20'000)));
  queue_.sync([&] { EXPECT_EQ(second->heard, "connected, end 60"); });
}

TEST_F(AsyncSocketTest, EndsWithThePhonesNetwork) {
  const base::LoopbackServer server([](base::Connection& peer) { peer.readSome(); });
  const auto connect = [&] {
    EXPECT_TRUE(socket_.connectToHost(QStringLiteral("127.0.0.1"), server.port(), 10));
  };
  connect();
  EXPECT_TRUE(base::wait([&] { return socket_.isConnected(); }, base::Millis(20'000)));
  NetworkFacts::set({.status = NetworkFacts::none});
  EXPECT_EQ(heard(), "connected, end 51");
  connect();
  EXPECT_FALSE(socket_.isConnected());
  EXPECT_EQ(heard(), "connected, end 51, end 51");
  NetworkFacts::set({});
}

TEST_F(AsyncSocketTest, ClosesInGoodOrderAndServesAgain) {
  const base::LoopbackServer server([](base::Connection& peer) { peer.readSome(); });
  socket_.connectToHost(QStringLiteral("localhost"), server.port(), 10);
  EXPECT_TRUE(base::wait([&] { return socket_.isConnected(); }, base::Millis(20'000)));
  socket_.disconnect();
  EXPECT_EQ(heard(), "connected, end 0");
  EXPECT_TRUE(socket_.connectToHost(QStringLiteral("127.0.0.1"), server.port(), 10));
}

TEST_F(AsyncSocketTest, AConnectRightAfterADisconnectHearsOnlyItsOwnBytes) {
  const base::LoopbackServer server([](base::Connection& peer) {
    peer.write(peer.read(3).value_or(""));
    peer.readSome();
  });
  const auto ask = [&](const QByteArray& text, int64_t tag) {
    EXPECT_TRUE(socket_.connectToHost(QStringLiteral("127.0.0.1"), server.port(), 10));
    socket_.writeData(text, 10, tag);
    socket_.readDataToLength(3, 10, tag);
  };
  queue_.sync([&] {  // holds the first connection's events back
    ask("old", 1);
    EXPECT_TRUE(base::wait([&] { return socket_.isConnected(); }, base::Millis(20'000)));
    socket_.disconnect();
    ask("new", 2);
  });
  EXPECT_TRUE(listener_->hasRead.wait(base::Millis(20'000)));
  EXPECT_EQ(heard(), "end 0, connected, wrote 2, 2=new");
}

TEST_F(AsyncSocketTest, QueuedEventsAreDroppedWithTheDelegate) {
  const base::LoopbackServer server([](base::Connection& peer) { peer.readSome(); });
  queue_.sync([&] {
    AsyncSocket destroyed(listener_, queue_);
    for (AsyncSocket* socket : {&socket_, &destroyed}) {
      socket->connectToHost(QStringLiteral("127.0.0.1"), server.port(), 10);
      EXPECT_TRUE(base::wait([&] { return socket->isConnected(); }, base::Millis(20'000)));
    }
    socket_.setDelegate({});
  });
  queue_.sync([&] { EXPECT_EQ(listener_->heard, ""); });
}

TEST(AsyncSocketSimulationTest, TalksAndTimesOutUnderTheSimulatedClock) {
  using Peer = std::shared_ptr<runtime::SimulatedNetwork::Peer>;
  base::Simulation machine(1);
  const auto network = runtime::SimulatedNetwork::make();
  const auto listener = std::make_shared<Listener>();
  Peer server;
  machine.call(machine.start("server"), [&] {
    network->listen("10.0.0.1", 443, [&](Peer peer) {
      server = peer;
      peer->onReceive = [&](std::string_view bytes) { server->send(bytes); };
    });
  });
  std::optional<AsyncSocket> socket;
  const auto phone = machine.start("phone");
  machine.call(phone, [&] {
    network->join();
    socket.emplace(listener);
    socket->connectToHost(QStringLiteral("10.0.0.1"), 443, 10);
    socket->writeData("echo", 10, 1);
    socket->readDataToLength(4, 10, 2);
    socket->readDataToLength(1, 3600, 3);
  });
  machine.run();
  EXPECT_EQ(listener->heard, "connected, wrote 1, 2=echo, end 60");
  machine.call(phone, [&] { socket.reset(); });
}

}  // namespace
}  // namespace platform
